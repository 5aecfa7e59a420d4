/** Opens child windows, each with the object that its page works on. `getTargetWindow` finds an open one. */

import {
  exposeInWindow,
  generateWindowFeatures,
  generateWindowUrl,
  getTargetWindow,
  openWindow,
  type WindowFeatures,
} from "@/window-bridge";
import { isDarkThemeMode } from "./browser-window";

/** The window's background until its page is drawn. */
const getBackground = (): string => (isDarkThemeMode() ? "#343434" : "#ececec");

/** Shows a child window, also when it is minimised. */
export async function bringToFront({ shellAPI }: Window): Promise<void> {
  // A window that is still loading has no bridge yet, and comes to the front by itself.
  if (!shellAPI) return;
  const { currentWindow } = shellAPI;
  if (currentWindow.isMinimized()) await currentWindow.restore();
  else await currentWindow.show();
  await currentWindow.focus();
}

export interface ChildWindowRequest {
  /** The name of the window's entry. */
  readonly type: string;
  /** One window for each id; without an id, one of this type. */
  readonly id?: string;
  readonly features: WindowFeatures;
  /** Exposed as "<type>API". An open window keeps the object that it has. */
  createAPI(): object;
}

/** Returns the new window, or null when one was open. */
export function openChildWindow(request: ChildWindowRequest): Window | null {
  const { type, id, features, createAPI } = request;
  const name = id === undefined ? type : `${type}__id__${id}`;
  const present = getTargetWindow(name);
  if (present && !present.closed) {
    bringToFront(present).catch(console.error);
    return null;
  }
  const all = { backgroundColor: getBackground(), ...features };
  const opened = openWindow(generateWindowUrl(type, name), name, generateWindowFeatures(all));
  exposeInWindow(window, id === undefined ? `${type}API` : `${type}API_${id}`, createAPI());
  return opened;
}
