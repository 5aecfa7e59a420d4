/**
 * The rights of embedded pages, which depend on the page's address: links can lead a view anywhere.
 * Pages of the company's web application and of trusted apps may run every command of the client. All
 * others may only resize their view, close their dialog and open web addresses.
 */
import { type CommandCall, parseCommandLine } from "@/core/commander/command-line";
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

/** The app that a view belongs to. */
export interface PageApp {
  readonly name: string;
  isOwnPage(address: string): boolean;
  /** Whether the app comes from the company or the user was asked before it was installed. */
  isTrusted(): boolean;
}

export interface PageView {
  readonly viewId: string;
  /** The id of the dialog around the page. */
  readonly modalId?: string | undefined;
  readonly app?: PageApp | undefined;
}

/** "app" also includes the colours of the app's header and background. */
export type PageRights = "all" | "app" | "view";

/** @param pages addresses of a page and of the frames inside it. Any of them may have sent a request. */
export function leastRightsOf(pages: readonly string[], user: Session, app?: PageApp): PageRights {
  const rights = new Set(pages.map((page) => rightsOf(page, user, app)));
  if (rights.has("view")) return "view";
  return rights.has("app") ? "app" : "all";
}

export function rightsOf(page: string, user: Session, app?: PageApp): PageRights {
  if (isChatFile(page, user)) return "view";
  if (isCompanyPage(page, user)) return "all";
  if (!app?.isOwnPage(page)) return "view";
  return app.isTrusted() ? "all" : "app";
}

const COMMAND_LINE = /^krt:(?:\/\/)?(.*)$/s;

/** Reads width and height from a style or its JSON. */
function readSize(style: unknown): object {
  const given = typeof style === "string" ? parseValue(style) : style;
  if (!isRecord(given)) return {};
  const { width, height } = given;
  return { ...(width != null && { width }), ...(height != null && { height }) };
}

/** Other values could load pictures. */
const COLOR = /^(?:#[\da-f]{3,8}|[a-z]+|(?:rgba?|hsla?|hwb|(?:ok)?(?:lab|lch))\([-\d.,%/\s]+\))$/i;

const isColor = (value: unknown): boolean => typeof value === "string" && COLOR.test(value);

const HEADER_COLORS = ["background", "color", "iconColor", "windowControlBtnColor"];

/** Reads the colours of a header style or its JSON. */
function readHeaderColors(style: unknown): object {
  const given = typeof style === "string" && style.startsWith("{") ? parseValue(style) : style;
  const members = isRecord(given) ? given : { background: given };
  return Object.fromEntries(
    Object.entries(members).filter(([name, value]) => {
      return HEADER_COLORS.includes(name) && isColor(value);
    }),
  );
}

/** Reduces a call to the colours of the page's own app. */
function limitAppCall({ name, args: [target, value] }: CommandCall, app: PageApp): string | null {
  if (target !== app.name) return null;
  const start = `${name}/${encodeURIComponent(app.name)}/`;
  if (name === "setAppBackColor" && isColor(value)) {
    return start + encodeURIComponent(String(value));
  }
  if (name !== "setAppHeaderStyle") return null;
  const colors = JSON.stringify(readHeaderColors(value));
  return colors === "{}" ? null : start + encodeURIComponent(colors);
}

/** Reduces a command line to what the page may run. Returns null when nothing remains. */
function limitLine(line: string, { viewId, modalId, app }: PageView, rights: PageRights) {
  const [call, ...others] = parseCommandLine(line);
  if (!call || others.length > 0) return null;
  if (call.name.startsWith("setApp")) {
    return app && rights === "app" ? limitAppCall(call, app) : null;
  }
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
  rights: PageRights,
): PageRequest | null {
  const isTrusted = rights === "all";
  const line = COMMAND_LINE.exec(url)?.[1];
  if (line === undefined) return isTrusted || isWebAddress(url) ? { address: url } : null;
  if (isTrusted) return { commandLine: view.modalId ? nameDialog(line, view.modalId) : line };
  const commandLine = limitLine(line, view, rights);
  return commandLine === null ? null : { commandLine };
}
