/**
 * Opens further windows, whose pages work on this page's live data: the main window hands each of
 * them an object, which the new page reads through its opener.
 */
import { initMainWindow } from "./child-windows";

export { generateWindowFeatures, generateWindowUrl, type WindowFeatures } from "./address";
export { initMainWindow, onChildWindowClosed } from "./child-windows";

/** Gives the page an object that it can't change; what the object holds stays alive. */
export function exposeInWindow(page: Window, key: string, object: object): void {
  Object.defineProperty(page, key, {
    value: Object.freeze(object),
    enumerable: true,
    configurable: true,
    writable: false,
  });
}

/** All windows are opened by the main window, also those that its children ask for. */
export const getMainWindow = (): Window => window.opener ?? window;

export const getTargetWindow = (name: string): Window | undefined =>
  getMainWindow().$getChildWindow?.(name);

/** Answers the window of that name: the one that is open, or a new one at the address. */
export function openWindow(address: string, name: string, features: string): Window {
  const main = getMainWindow();
  if (main === window) initMainWindow();
  const present = getTargetWindow(name);
  if (present && !present.closed) return present;
  // Without any feature it would be taken for a link to a web page.
  const opened = main.open(address, "_blank", features || "popup");
  if (!opened) throw new Error(`Can't open window ${address}`);
  main.$setChildWindow?.(name, opened);
  return opened;
}
