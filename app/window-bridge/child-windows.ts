/** Registry of the child windows that a main window has opened. */
import { remoteEvents } from "@/constants/remote-events";
import { asStop, type EventSubscriptionId, events, type Stop } from "@/core/events";

declare global {
  interface Window {
    $getChildWindow?(name: string): Window | undefined;
    $setChildWindow?(name: string, child: Window): void;
    $hasChildWindow?(name: string): boolean;
    $deleteChildWindow?(name: string): void;
    $clearChildWindow?(): void;
    $getAllChildWindow?(): Window[];
    $setChildPage?(name: string, page: ChildPage): void;
  }
}

declare module "@/core/events" {
  interface EventMap {
    "window.child.closed": [name: string];
  }
}

/** Dispatched on the children's pages when language, theme or zoom of this page have changed. */
export const OPENER_CHANGE = "tavrix-opener-change";

/** Functions of a child window's page. They can still be called when the window has closed. */
export interface ChildPage {
  /** Ends the page's subscriptions. A window that is destroyed can't do that itself. */
  readonly unmount: () => void;
  /** Returns the time at which the window last got the focus, or 0. */
  readonly getFocusTime: () => number;
  readonly showMessager: (text: string, options: object) => unknown;
}

const children = new Map<string, Window>();
const pages = new Map<string, ChildPage>();
let focusTime = 0;
/** How many windows of a name left the registry before the main process reported them as closed. */
const unreported = new Map<string, number>();

function endPage(name: string): void {
  const page = pages.get(name);
  pages.delete(name);
  try {
    page?.unmount();
  } catch (error) {
    console.warn(`The page of "${name}" can't be unmounted.`, error);
  }
}

function removeChild(name: string): void {
  if (children.delete(name)) unreported.set(name, (unreported.get(name) ?? 0) + 1);
  endPage(name);
}

function removeAllChildren(): void {
  for (const name of [...children.keys()]) removeChild(name);
}

const registry = {
  $getChildWindow: (name) => children.get(name),
  $setChildWindow: (name, child) => {
    removeChild(name);
    children.set(name, child);
  },
  $hasChildWindow: (name) => children.has(name),
  $deleteChildWindow: removeChild,
  $clearChildWindow: removeAllChildren,
  $getAllChildWindow: () => [...children.values()],
  $setChildPage: (name, page) => {
    pages.set(name, page);
  },
} satisfies Partial<Window>;

function destroyChild(child: Window): void {
  // While a window is still loading, its bridge is missing.
  if (child.closed) return;
  if (child.shellAPI) child.shellAPI.currentWindow.destroy().catch(() => child.close());
  else child.close();
}

function destroyAllChildren(): void {
  for (const child of children.values()) destroyChild(child);
  removeAllChildren();
}

/**
 * Each window is reported once. `closed` can still be false then, and a window of the same name may
 * have been opened before the report about the last one arrives.
 */
function handleChildClosed(name: string): void {
  console.collapse("EVENT_CHILD_WINDOW_CLOSE", "redBg", name, "redPale");
  console.groupEnd();
  const earlier = unreported.get(name) ?? 0;
  if (earlier > 1) unreported.set(name, earlier - 1);
  else unreported.delete(name);
  if (earlier === 0) {
    children.delete(name);
    endPage(name);
  }
  if (!children.has(name)) Reflect.deleteProperty(window, name.replace("__id__", "API_"));
  events.emit("window.child.closed", name);
}

/**
 * Returns the page of the window that had the focus last, or undefined if that was the main window.
 * The current focus isn't used, because a dialog of the system can have it.
 */
export function findPageInUse(): ChildPage | undefined {
  const [latest] = [...pages]
    .filter(([name]) => children.get(name)?.closed === false)
    .map(([, page]) => ({ page, time: page.getFocusTime() }))
    .sort((a, b) => b.time - a.time);
  return latest && latest.time > focusTime ? latest.page : undefined;
}

/** Subscribes to the names of closed child windows. */
export const onChildWindowClosed = (listener: (name: string) => unknown): EventSubscriptionId =>
  events.on("window.child.closed", listener);

/**
 * Children don't subscribe here: a page that ends without notice could not unsubscribe, and would
 * stay in memory.
 */
function reportChange(): void {
  for (const child of children.values()) {
    if (!child.closed) child.dispatchEvent(new Event(OPENER_CHANGE));
  }
}

function followOwnLook(): Stop {
  const look = new MutationObserver(reportChange);
  look.observe(document.body, { attributeFilter: ["class", "data-theme"] });
  look.observe(document.documentElement, { attributeFilter: ["style"] });
  return asStop(events.on("lang.change", reportChange), () => look.disconnect());
}

/** Installs the registry on a main window's page. Further calls have no effect. */
export function initMainWindow(): void {
  if (window.$getChildWindow) return;
  Object.assign(window, registry);
  shellAPI.ipc.on[remoteEvents.EVENT_CHILD_WINDOW_CLOSED]((_event, name) => {
    handleChildClosed(name);
  });
  // Child windows stay open when the connection drops, and close on logout.
  const logout = events.on("server.user.logout", (_user, _code, reason, unexpected) => {
    // A ping timeout is closed by the client itself, but isn't a logout.
    if (!unexpected && reason !== "PING_TIMEOUT") destroyAllChildren();
  });
  // Not on "beforeunload": the page can still cancel that.
  const stopFollowing = followOwnLook();
  shellAPI.onWindowFocus(() => {
    focusTime = Date.now();
  });
  window.addEventListener("pagehide", () => {
    stopFollowing();
    events.off(logout);
    destroyAllChildren();
  });
}
