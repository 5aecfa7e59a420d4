/**
 * Opens links of child windows. If a link shows something in the main window, that window comes to
 * the front.
 */
import { getCommand } from "@/core/commander";
import { parseCommandLine } from "@/core/commander/command-line";
import platform from "@/platform";
import { COMMAND_LINK, openUrl } from "./url";

/** Commands that don't show anything in the main window. */
const ELSEWHERE: ReadonlySet<string> = new Set(["copyCode", "openUrlInBrowser"]);

/**
 * Replaces the menu of a mention by the member's profile, because the pointer is in another window.
 */
const withoutMenus = (url: string): string => url.replace(/^@#?/, "krt://showMemberProfile/");

/** Returns whether a link shows something in the main window. */
function showsInMainWindow(url: string, fromContent: boolean): boolean {
  const [, line] = COMMAND_LINK.exec(url) ?? [];
  return (
    line !== undefined &&
    parseCommandLine(line).some(({ name }) => {
      const command = getCommand(name);
      return command && (!fromContent || command.fromContent) && !ELSEWHERE.has(name);
    })
  );
}

/** Links are treated as untrusted unless the context says otherwise. */
export const openUrlOfChild: typeof openUrl = (given, element, event, context) => {
  const url = withoutMenus(given);
  const { fromContent = true } = context ?? {};
  if (showsInMainWindow(url, fromContent)) {
    platform.call("ui.showAndFocusWindow").catch(console.warn);
  }
  return openUrl(url, element, event, { ...context, fromContent });
};
