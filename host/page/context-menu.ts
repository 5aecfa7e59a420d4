/** Sends right clicks that the page doesn't handle to the main process. */
import { host } from "./ipc-renderer";

function isEditable(target: Element | null): boolean {
  if (target instanceof HTMLTextAreaElement) return !target.readOnly && !target.disabled;
  if (target instanceof HTMLInputElement)
    return !target.readOnly && !target.disabled && target.selectionStart !== null;
  return target instanceof HTMLElement && target.isContentEditable;
}

function readSelection(target: Element | null): string {
  if (target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement)
    return target.value.slice(target.selectionStart ?? 0, target.selectionEnd ?? 0);
  return getSelection()?.toString() ?? "";
}

export function reportContextMenus(): void {
  window.addEventListener("contextmenu", (event) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    const path = event.composedPath();
    const target = path.find((item) => item instanceof Element) ?? null;
    const link = path.find((item) => item instanceof HTMLAnchorElement);
    host.send("context-menu", {
      x: event.clientX,
      y: event.clientY,
      isEditable: isEditable(target),
      selectionText: readSelection(target),
      linkURL: link?.href ?? "",
      linkText: link?.textContent ?? "",
      srcURL: target instanceof HTMLImageElement ? target.currentSrc : "",
      mediaType: target instanceof HTMLImageElement ? "image" : "none",
      pageURL: location.href,
    });
  });
}
