/**
 * What embedded pages may have done by the client. Pages of the company's own web application may run
 * every command. Others may only set the size of their view, close their dialog and open web addresses.
 */
import { parseCommandLine } from "@/core/commander/command-line";
import type { User } from "@/core/profile/user";
import { isFileDownload } from "@/utils/file-download";
import { isWebAddress } from "@/utils/html-helper";
import { isRecord } from "@/utils/is-record";
import { parseValue } from "@/utils/parse-value";

type Session = Pick<User, "backendURL" | "server"> | null | undefined;

const parseAddress = (address = ""): URL | null =>
  URL.canParse(address) ? new URL(address) : null;

/**
 * Whether an address leads to a file of the chat server. Others have sent it, so it never gets the
 * user's cookies. Those are the same at every port of the server.
 */
export function isChatFile(address: string, user: Session): boolean {
  return isFileDownload(address) && parseAddress(address)?.hostname === user?.server?.hostname;
}

export function isCompanyPage(address: string, user: Session): boolean {
  const company = parseAddress(user?.backendURL);
  if (!company || parseAddress(address)?.origin !== company.origin) return false;
  return !isChatFile(address, user);
}

export interface PageView {
  readonly viewId: string;
  /** The dialog around the page. */
  readonly modalId?: string | undefined;
}

const COMMAND_LINE = /^krt:(?:\/\/)?(.*)$/s;

/** Width and height of a style, which may be JSON. */
function readSize(style: unknown): object {
  const given = typeof style === "string" ? parseValue(style) : style;
  if (!isRecord(given)) return {};
  const { width, height } = given;
  return { ...(width != null && { width }), ...(height != null && { height }) };
}

/** The part of a command line that any page may run, or null. */
function limitLine(line: string, { viewId, modalId }: PageView): string | null {
  const [call, ...others] = parseCommandLine(line);
  if (!call || others.length > 0) return null;
  if (call.name === "closeModal" && modalId) return `closeModal/${modalId}`;
  if (call.name !== "updateViewStyle" || call.args[0] !== viewId) return null;
  const size = JSON.stringify(readSize(call.args[1]));
  return size === "{}" ? null : `updateViewStyle/${viewId}/${encodeURIComponent(size)}`;
}

/** Closes the page's own dialog where the page doesn't say which. */
const nameDialog = (line: string, modalId: string): string =>
  line.replace(/(?<=^|\|)closeModal(?=[/|]|$)/g, `closeModal/${modalId}`);

export type PageRequest = { readonly commandLine: string } | { readonly address: string };

/**
 * Reads the address for which a page has requested a window. Returns null when the page may not have
 * that.
 */
export function readPageRequest(
  url: string,
  view: PageView,
  isTrusted: boolean,
): PageRequest | null {
  const line = COMMAND_LINE.exec(url)?.[1];
  if (line === undefined) return isTrusted || isWebAddress(url) ? { address: url } : null;
  if (isTrusted) return { commandLine: view.modalId ? nameDialog(line, view.modalId) : line };
  const commandLine = limitLine(line, view);
  return commandLine === null ? null : { commandLine };
}
