/**
 * Opens child windows and provides the objects that their pages work with. `getTargetWindow`
 * returns a window that is already open.
 */

import {
  exposeInWindow,
  generateWindowFeatures,
  generateWindowUrl,
  getTargetWindow,
  openWindow,
  type WindowFeatures,
} from "@/window-bridge";
import { isDarkThemeMode } from "./browser-window";

/** Background colour of the window until its page is rendered. */
const getBackground = (): string => (isDarkThemeMode() ? "#343434" : "#ececec");

/** Shows a child window and restores it if it is minimised. */
export async function bringToFront({ shellAPI }: Window): Promise<void> {
  // A window that is still loading has no bridge yet. It is shown in front when it opens.
  if (!shellAPI) return;
  const { currentWindow } = shellAPI;
  if (currentWindow.isMinimized()) await currentWindow.restore();
  else await currentWindow.show();
  await currentWindow.focus();
}

export interface ChildWindowRequest {
  /** Name of the window's entry. */
  readonly type: string;
  /** Each id has a window of its own. Without an id, there is one window of this type. */
  readonly id?: string;
  readonly features: WindowFeatures;
  /**
   * Creates the object that the page finds as "<type>API". Not called if the window is already
   * open.
   */
  createAPI(): object;
}

/** Returns the new window, or null if it was already open. */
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
