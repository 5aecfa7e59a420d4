/** Commands for links, menus and extensions that work in every window. */
import { showToast } from "@/components/messager";
import { type CommandContext, registerCommand } from "@/core/commander";
import { showContextMenu } from "@/core/context-menu";
import { lang } from "@/core/lang";
import { perform } from "@/core/server/perform";
import platform from "@/platform";
import { isWebAddress } from "@/utils/html-helper";
import { isRecord } from "@/utils/is-record";
import { type RouteSegment, setRoutePath } from "./router";
import { openUrlInDialog } from "./url";

declare module "@/core/commander" {
  interface CommandMap {
    copyCode: [];
    setRoute: RouteSegment[];
    openUrlInDialog: [url: string, options?: object];
    openUrlInBrowser: [url: string];
    showContextMenu: [name: string, ...params: unknown[]];
  }
}

const HINT_TIME = 2000;

const optionsOf = ({ options }: CommandContext): Readonly<Record<string, unknown>> =>
  isRecord(options) ? options : {};

let resetHint: (() => void) | undefined;

/** Copies the code next to the button and shows a short confirmation on the button. */
function copyCode({ targetElement: button }: CommandContext): boolean {
  if (!button) return false;
  resetHint?.();
  platform.call("clipboard.writeText", button.nextElementSibling?.textContent ?? "");
  button.setAttribute("data-hint", lang.string("common.copied"));
  button.classList.add("hint--success");
  const timer = setTimeout(() => resetHint?.(), HINT_TIME);
  resetHint = () => {
    clearTimeout(timer);
    resetHint = undefined;
    button.setAttribute("data-hint", lang.string("common.copyCode"));
    button.classList.remove("hint--success");
  };
  return true;
}

/**
 * Returns the address from the argument or the options. Untrusted links can only use web addresses.
 */
function addressOf(context: CommandContext, given: unknown): string {
  const url = String((isRecord(given) ? "" : given) || optionsOf(context).url || "");
  if (!context.fromContent || isWebAddress(url)) return url;
  console.warn("Untrusted links can only open web pages.", url);
  return "";
}

/**
 * Options that untrusted links can set. Others could act in a page where the user is logged in, or
 * weaken its isolation.
 */
const HARMLESS_OPTIONS = new Set(["size", "width", "height", "title", "isMaximizeOnPopup"]);

function openInDialog(context: CommandContext, given: unknown): boolean {
  const url = addressOf(context, given);
  if (!url) return false;
  const options = Object.entries(optionsOf(context)).filter(
    ([name]) => !context.fromContent || HARMLESS_OPTIONS.has(name),
  );
  void perform(() => openUrlInDialog(url, Object.fromEntries(options)));
  return true;
}

/** Tells the user when no program opens the address. Otherwise a click would seem to do nothing. */
async function openExternally(url: string): Promise<void> {
  try {
    await platform.call("ui.openExternal", url);
  } catch (error) {
    console.warn("The address could not be opened in another program.", error);
    showToast(lang.error("LINK_NOT_OPENED"), { type: "danger" });
  }
}

function openInBrowser(context: CommandContext, given: unknown): boolean {
  const url = addressOf(context, given);
  if (url) void openExternally(url);
  return url !== "";
}

/** Shows a menu at the position of the link. */
function showMenu(context: CommandContext, name: string, ...params: readonly unknown[]): boolean {
  const { event, fromContent } = context;
  if (!event) throw new Error("A menu needs the event that opens it.");
  const { url, ...others } = optionsOf(context);
  const options = {
    ...(typeof url === "string" && { url }),
    // Untrusted links can't change the menu's appearance.
    ...(!fromContent && others),
  };
  return showContextMenu(name, { options, event, params });
}

if (platform.has("clipboard.writeText")) {
  registerCommand("copyCode", copyCode, null, { fromContent: true });
}
registerCommand("setRoute", (_context, ...segments) => setRoutePath(...segments), null, {
  apiLevel: 6,
  fromContent: true,
});
registerCommand("openUrlInDialog", openInDialog, null, { apiLevel: 5, fromContent: true });
registerCommand("openUrlInBrowser", openInBrowser, null, { apiLevel: 5, fromContent: true });
registerCommand("showContextMenu", showMenu, null, { fromContent: true });
