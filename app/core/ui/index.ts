/** What ties a main window to the user's session and to the desktop. */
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

/** The parameters of the page's address. */
export const entryParams: Readonly<Record<string, string>> = getSearchParam();

/** All commands and views are there now. */
export const triggerUIReady = (): void => events.emit(EVENT.ready);

/** Told once a page; whoever comes later hears nothing. */
export const onUIReady = (callback: () => unknown): EventSubscriptionId =>
  events.on(EVENT.ready, callback);

/** Whether the page was reloaded to log in anew. Answers yes only once. */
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
    console.warn("The new page asks for the login, since the storage is full.", error);
  }
  await platform.call("ui.reloadWindow");
}

/** Starts the page anew, and the session with it, when the user agrees. */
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
