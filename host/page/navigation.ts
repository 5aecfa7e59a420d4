/** Lets the main process decide about navigation and new windows. */
import { host } from "./ipc-renderer";
import { type Disposition, followNewWindowLinks } from "./new-window-links";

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

/** The browser would open a file or link that is dropped outside a drop target. */
function refuseDrops() {
  for (const type of ["dragover", "drop"] as const)
    window.addEventListener(type, (event) => {
      const types = event.dataTransfer?.types ?? [];
      const isOpened = types.includes("Files") || types.includes("text/uri-list");
      if (event.defaultPrevented || !isOpened) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = "none";
    });
}

export function guardNavigation(): void {
  guardWindowOpen();
  followNewWindowLinks((url, disposition) =>
    window.open(url, "_blank", disposition === "new-window" ? "popup" : ""),
  );
  guardAddress();
  refuseDrops();
}
