/** Follows links of child windows in the main window, which comes to the front when it shows something. */
import { getCommand } from "@/core/commander";
import { parseCommandLine } from "@/core/commander/command-line";
import platform from "@/platform";
import { COMMAND_LINK, openUrl } from "./url";

/** These show nothing in the main window. */
const ELSEWHERE: ReadonlySet<string> = new Set(["copyCode", "openUrlInBrowser"]);

/** The menu of a mention would open where the pointer isn't. */
const withoutMenus = (url: string): string => url.replace(/^@#?/, "krt://showMemberProfile/");

/** Whether a link leads to something in the main window. */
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

/** Links count as written by others unless the context says otherwise. */
export const openUrlOfChild: typeof openUrl = (given, element, event, context) => {
  const url = withoutMenus(given);
  const { fromContent = true } = context ?? {};
  if (showsInMainWindow(url, fromContent)) {
    platform.call("ui.showAndFocusWindow").catch(console.warn);
  }
  return openUrl(url, element, event, { ...context, fromContent });
};
