/** The windows that a main window has opened, kept on its page so that the windows find each other. */
import { remoteEvents } from "@/constants/remote-events";
import { type EventSubscriptionId, events } from "@/core/events";
import { delay } from "@/utils/delay";

declare global {
  interface Window {
    $getChildWindow?(name: string): Window | undefined;
    $setChildWindow?(name: string, child: Window): void;
    $hasChildWindow?(name: string): boolean;
    $deleteChildWindow?(name: string): void;
    $clearChildWindow?(): void;
    $getAllChildWindow?(): Window[];
  }
}

declare module "@/core/events" {
  interface EventMap {
    "window.child.closed": [name: string];
  }
}

const children = new Map<string, Window>();

const registry = {
  $getChildWindow: (name) => children.get(name),
  $setChildWindow: (name, child) => {
    children.set(name, child);
  },
  $hasChildWindow: (name) => children.has(name),
  $deleteChildWindow: (name) => {
    children.delete(name);
  },
  $clearChildWindow: () => children.clear(),
  $getAllChildWindow: () => [...children.values()],
} satisfies Partial<Window>;

function destroyChild(child: Window): void {
  // A window that is still loading has no bridge yet.
  if (child.closed) return;
  if (child.shellAPI) child.shellAPI.currentWindow.destroy().catch(() => child.close());
  else child.close();
}

function destroyAllChildren(): void {
  for (const child of children.values()) destroyChild(child);
  children.clear();
}

async function handleChildClosed(name: string): Promise<void> {
  console.collapse("EVENT_CHILD_WINDOW_CLOSE", "redBg", name, "redPale");
  console.groupEnd();
  const child = children.get(name);
  // The news may come before the page notices, or after the same window was opened again.
  if (child && !child.closed) await delay(200);
  if (children.get(name) === child && (!child || child.closed)) {
    children.delete(name);
    Reflect.deleteProperty(window, name.replace("__id__", "API_"));
  }
  events.emit("window.child.closed", name);
}

/** Hears the name of each child window of this page that has closed. */
export const onChildWindowClosed = (listener: (name: string) => unknown): EventSubscriptionId =>
  events.on("window.child.closed", listener);

/** Makes this page one that opens windows; further calls change nothing. */
export function initMainWindow(): void {
  if (window.$getChildWindow) return;
  Object.assign(window, registry);
  shellAPI.ipc.on[remoteEvents.EVENT_CHILD_WINDOW_CLOSED]((_event, name) => {
    handleChildClosed(name).catch(console.error);
  });
  // After a dropped connection people go on reading; after a logout there is nothing left to read.
  const logout = events.on("server.user.logout", (_user, _code, reason, unexpected) => {
    // The client itself gives up a silent line, but nobody has logged out.
    if (!unexpected && reason !== "PING_TIMEOUT") destroyAllChildren();
  });
  // Not earlier: the page may still refuse to go.
  window.addEventListener("pagehide", () => {
    events.off(logout);
    destroyAllChildren();
  });
}
