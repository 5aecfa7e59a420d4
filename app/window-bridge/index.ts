/**
 * Opens child windows. They work on the main window's live data, through an API object that the
 * main window exposes for each of them.
 */
import { initMainWindow } from "./child-windows";

export { generateWindowFeatures, generateWindowUrl, type WindowFeatures } from "./address";
export {
  type ChildPage,
  findPageInUse,
  initMainWindow,
  OPENER_CHANGE,
  onChildWindowClosed,
} from "./child-windows";

/** Exposes a frozen object on the page. Objects inside it can still change. */
export function exposeInWindow(page: Window, key: string, object: object): void {
  Object.defineProperty(page, key, {
    value: Object.freeze(object),
    enumerable: true,
    configurable: true,
    writable: false,
  });
}

/** The main window, which opens all child windows, also when a child window asks for one. */
export const getMainWindow = (): Window => window.opener ?? window;

export const getTargetWindow = (name: string): Window | undefined =>
  getMainWindow().$getChildWindow?.(name);

/** Returns the open window of this name, or opens a new one at the address. */
export function openWindow(address: string, name: string, features: string): Window {
  const main = getMainWindow();
  if (main === window) initMainWindow();
  const present = getTargetWindow(name);
  if (present && !present.closed) return present;
  // Without any feature it would be treated as a link to a web page.
  const opened = main.open(address, "_blank", features || "popup");
  if (!opened) throw new Error(`Can't open window ${address}`);
  main.$setChildWindow?.(name, opened);
  return opened;
}
