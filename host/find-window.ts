/**
 * Finds out which window on the desktop belongs to one of the browser's: while it's held back it
 * goes, alone, to a place where no window stands.
 */
import { engine } from "./engine/engine";
import { x11 } from "./x11/client";
import type { FoundWindow } from "./x11/windows";

const farAway = 9000;
let lastSearch: Promise<unknown> = Promise.resolve();

export function findXWindow(
  windowId: number,
  size: { width: number; height: number },
  closed: Promise<void>,
): Promise<FoundWindow | undefined> {
  const search = lastSearch.then(async () => {
    const found = x11.call("findPlacedWindow", farAway);
    const bounds = { ...size, left: farAway, top: 0 };
    await engine.browser.send("Browser.setWindowBounds", { windowId, bounds });
    return (await Promise.race([found, closed])) ?? undefined;
  });
  lastSearch = search.catch(() => {});
  return search;
}
