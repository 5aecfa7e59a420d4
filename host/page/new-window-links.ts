export type Disposition = "new-window" | "foreground-tab";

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
export function followNewWindowLinks(open: (url: string, disposition: Disposition) => void): void {
  const handle = (event: MouseEvent) => {
    if (event.defaultPrevented || event.button > 1) return;
    const link = findLink(event);
    if (!link) return;
    const asksForTab = event.button === 1 || event.ctrlKey || event.metaKey;
    const isForNewWindow = !["", "_self", "_top", "_parent"].includes(link.target);
    if (!asksForTab && !event.shiftKey && !isForNewWindow) return;
    event.preventDefault();
    open(link.href, event.shiftKey ? "new-window" : "foreground-tab");
  };
  // Runs after the page's listeners, which may have handled the click.
  window.addEventListener("click", handle);
  window.addEventListener("auxclick", handle);
}
