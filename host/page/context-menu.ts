/** Sends right clicks that the page doesn't handle to the main process. */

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

/** A right click, with the members of Electron's `ContextMenuParams` that the application uses. */
export interface ContextMenuClick {
  x: number;
  y: number;
  isEditable: boolean;
  selectionText: string;
  linkURL: string;
  linkText: string;
  srcURL: string;
  mediaType: "image" | "none";
  pageURL: string;
}

export function reportContextMenus(
  report: (click: ContextMenuClick, event: MouseEvent) => void,
): void {
  window.addEventListener("contextmenu", (event) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    const path = event.composedPath();
    const target = path.find((item) => item instanceof Element) ?? null;
    const link = path.find((item) => item instanceof HTMLAnchorElement);
    const click: ContextMenuClick = {
      x: event.clientX,
      y: event.clientY,
      isEditable: isEditable(target),
      selectionText: readSelection(target),
      linkURL: link?.href ?? "",
      linkText: link?.textContent ?? "",
      srcURL: target instanceof HTMLImageElement ? target.currentSrc : "",
      mediaType: target instanceof HTMLImageElement ? "image" : "none",
      pageURL: location.href,
    };
    report(click, event);
  });
}
