/** Start, reload and exit of the main window's page. */
import "./register-commands";
import "./register-context-menu";
import { showConfirm } from "@/components/modal";
import { type EventSubscriptionId, events } from "@/core/events";
import { lang } from "@/core/lang";
import { logout } from "@/core/server";
import platform from "@/platform";
import { delay } from "@/utils/delay";
import { getSearchParam } from "@/utils/html-helper";
import { getStoreItem, removeStoreItem, setStoreItem } from "@/utils/store";

export { applyZoomFactor, setTitle } from "./window-presence";

declare module "@/core/events" {
  interface EventMap {
    "app.ready": [];
  }
}

export const EVENT = { ready: "app.ready" } as const;

const AUTO_LOGIN_NEXT_TIME = "autoLoginNextTime";
const LOGOUT_TIME = 1000;

/** Parameters of the page's address. */
export const entryParams: Readonly<Record<string, string>> = getSearchParam();

/** Called when all commands and views are registered. */
export const triggerUIReady = (): void => events.emit(EVENT.ready);

/** The event is emitted once per page. Later subscribers aren't notified. */
export const onUIReady = (callback: () => unknown): EventSubscriptionId =>
  events.on(EVENT.ready, callback);

/**
 * Returns whether the page was reloaded in order to log in again. Only the first call returns true.
 */
export function isAutoLoginNextTime(): boolean {
  const isSet = Boolean(getStoreItem(AUTO_LOGIN_NEXT_TIME));
  removeStoreItem(AUTO_LOGIN_NEXT_TIME);
  return isSet;
}

async function logOutAndReload(): Promise<void> {
  logout().catch(console.warn);
  await delay(LOGOUT_TIME);
  try {
    setStoreItem(AUTO_LOGIN_NEXT_TIME, true);
  } catch (error) {
    console.warn("The storage is full. The user has to log in again after the reload.", error);
  }
  await platform.call("ui.reloadWindow");
}

/** Asks the user, then logs out and reloads the page. */
export async function reloadWindow(): Promise<boolean> {
  const isAgreed = await showConfirm(lang.string("dialog.reloadWindowConfirmTip"), {
    title: lang.string("dialog.reloadWindowConfirm"),
  });
  if (isAgreed) logOutAndReload().catch(console.error);
  return isAgreed;
}

export const quit = (): Promise<void> => platform.call("ui.confirmToCloseWindow");

export default {
  entryParams,
  get canQuit(): boolean {
    return platform.has("ui.confirmToCloseWindow");
  },
  quit,
  reloadWindow,
  triggerUIReady,
  onUIReady,
  isAutoLoginNextTime,
};
