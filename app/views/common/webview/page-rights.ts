/**
 * The rights of embedded pages. Pages of the company's web application may run every command of the
 * client. All others may only resize their view, close their dialog and open web addresses.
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
 * Whether an address leads to a file from a chat. Such a file must not get the user's cookies, which all
 * ports of a server share.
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
  /** The id of the dialog around the page. */
  readonly modalId?: string | undefined;
}

const COMMAND_LINE = /^krt:(?:\/\/)?(.*)$/s;

/** Reads width and height from a style or its JSON. */
function readSize(style: unknown): object {
  const given = typeof style === "string" ? parseValue(style) : style;
  if (!isRecord(given)) return {};
  const { width, height } = given;
  return { ...(width != null && { width }), ...(height != null && { height }) };
}

/** Reduces a command line to what every page may run. Returns null when nothing remains. */
function limitLine(line: string, { viewId, modalId }: PageView): string | null {
  const [call, ...others] = parseCommandLine(line);
  if (!call || others.length > 0) return null;
  if (call.name === "closeModal" && modalId) return `closeModal/${modalId}`;
  if (call.name !== "updateViewStyle" || call.args[0] !== viewId) return null;
  const size = JSON.stringify(readSize(call.args[1]));
  return size === "{}" ? null : `updateViewStyle/${viewId}/${encodeURIComponent(size)}`;
}

/** Adds the id of the page's dialog to the command that closes one. */
const nameDialog = (line: string, modalId: string): string =>
  line.replace(/(?<=^|\|)closeModal(?=[/|]|$)/g, `closeModal/${modalId}`);

export type PageRequest = { readonly commandLine: string } | { readonly address: string };

/** Reads the address of a requested window. Returns null when the page lacks the right. */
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
