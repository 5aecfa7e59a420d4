/** Keeps the page where it is, and takes what would open a new window to the main process. */
import { host } from "./ipc-renderer";

type Disposition = "new-window" | "foreground-tab" | "background-tab";

/** Asks whether a window may open. The main process then expects it. */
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
    // Always a window without an address bar; its size comes from the main process.
    return open(url, target, "popup");
  };
}

function findLink(event: MouseEvent): HTMLAnchorElement | null {
  const link = event
    .composedPath()
    .find((element) => element instanceof HTMLAnchorElement && element.href !== "");
  return (link as HTMLAnchorElement | undefined) ?? null;
}

/** Links for a new window, and any link with the middle button or a key held down. */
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
  // After the page's own listeners, which may have dealt with the click.
  window.addEventListener("click", handle);
  window.addEventListener("auxclick", handle);
}

/** The main process says where the page may go, before anything of it is undone. */
function mayNavigate({ cancelable, destination, downloadRequest, navigationType }: NavigateEvent) {
  if (!cancelable || destination.sameDocument || downloadRequest !== null) return true;
  return navigationType === "reload" || host.sendSync("navigate", destination.url) === true;
}

/**
 * The main process hears of a close by the browser's question whether to leave the page. A page
 * that goes somewhere by itself would ask the same, right after its own event.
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

/** A file dropped beside its target would be opened in place of the page. */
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
