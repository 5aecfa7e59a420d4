/**
 * Runs before the scripts of an embedded web page. An embedded page can't open dialogs: "confirm"
 * and "prompt" are refused, and "alert" becomes an address that the view around the page catches
 * and shows as a message.
 */
import { contextBridge } from "electron";

/** The script of the package that has embedded the page, see `start-script.ts` of the main process. */
declare const startScript: (() => void) | undefined;

/** Runs among the page's own scripts, and can only use what is defined inside. */
function replaceDialogs(): void {
  const refuse = (name: string) => () => {
    console.log(`The function "${name}" is disabled in the web view.`);
  };
  Object.assign(window, {
    confirm: refuse("confirm"),
    prompt: refuse("prompt"),
    alert: (message: unknown = "") => {
      const text = encodeURIComponent(String(message).replace(/\p{Surrogate}/gu, "\uFFFD"));
      window.open(`krt://webview/alert/${text}`, "_blank");
    },
  });
}

// Pages with access to the system share their scripts' world with this one.
const isApart = typeof process === "undefined" || process.contextIsolated;
const runInPage = (func: () => void): void => {
  if (isApart) contextBridge.executeInMainWorld({ func });
  else func();
};
runInPage(replaceDialogs);
if (typeof startScript === "function") runInPage(startScript);
