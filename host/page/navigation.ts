/** Lets the main process decide about navigation and new windows. */
import { host } from "./ipc-renderer";

type Disposition = "new-window" | "foreground-tab" | "background-tab";

/** Asks the main process, which then expects the new window. */
function mayOpen(url: string, frameName: string, features: string, disposition: Disposition) {
  return host.sendSync("open-window", { url, frameName, features, disposition }) === true;
}

function guardWindowOpen() {
  const open = window.open.bind(window);
  window.open = (address = "", target = "_blank", features = "") => {
    const url = address === "" ? "about:blank" : new URL(address, document.baseURI).href;
    const frameName = target === "_blank" ? "" : target;
    const disposition = features === "" ? "foreground-tab" : "new-window";
    if (!mayOpen(url, frameName, features, disposition)) return null;
    // "popup" opens a window without an address bar. The main process sets its size.
    return open(url, target, "popup");
  };
}

function findLink(event: MouseEvent): HTMLAnchorElement | null {
  const link = event
    .composedPath()
    .find((element) => element instanceof HTMLAnchorElement && element.href !== "");
  return (link as HTMLAnchorElement | undefined) ?? null;
}

/**
 * Handles links that open a new window because of their target, the middle mouse button or a
 * modifier key.
 */
function guardLinks() {
  const handle = (event: MouseEvent) => {
    if (event.defaultPrevented || event.button > 1) return;
    const link = findLink(event);
    if (!link) return;
    const asksForTab = event.button === 1 || event.ctrlKey || event.metaKey;
    const isForNewWindow = !["", "_self", "_top", "_parent"].includes(link.target);
    if (!asksForTab && !event.shiftKey && !isForNewWindow) return;
    event.preventDefault();
    window.open(link.href, "_blank", event.shiftKey ? "popup" : "");
  };
  // Runs after the page's listeners, which may have handled the click.
  window.addEventListener("click", handle);
  window.addEventListener("auxclick", handle);
}

/** Asks the main process before the page begins to unload. */
function mayNavigate({ cancelable, destination, downloadRequest, navigationType }: NavigateEvent) {
  if (!cancelable || destination.sameDocument || downloadRequest !== null) return true;
  return navigationType === "reload" || host.sendSync("navigate", destination.url) === true;
}

/**
 * The "beforeunload" dialog tells the main process that the window is about to close. It must not
 * appear when the page itself navigates, which happens right after the "navigate" event.
 */
function guardAddress() {
  let isLeaving = false;
  window.navigation.addEventListener("navigate", (event) => {
    if (!mayNavigate(event)) {
      event.preventDefault();
      return;
    }
    isLeaving = true;
    queueMicrotask(() => {
      isLeaving = false;
    });
  });
  window.addEventListener("beforeunload", (event) => {
    if (!isLeaving) event.preventDefault();
  });
}

/** The browser would open a file that is dropped outside a drop target. */
function refuseDrops() {
  for (const type of ["dragover", "drop"] as const)
    window.addEventListener(type, (event) => {
      if (event.defaultPrevented) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = "none";
    });
}

export function guardNavigation(): void {
  guardWindowOpen();
  guardLinks();
  guardAddress();
  refuseDrops();
}
