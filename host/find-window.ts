/**
 * Finds the X window that belongs to a browser window: moves the browser window to an unusual
 * position and looks for the X window that appears there.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { engine } from "./engine/engine";
import { x11 } from "./x11/client";
import type { FoundWindow } from "./x11/windows";

const farAway = 9000;
const patience = 500;
let lastSearch: Promise<unknown> = Promise.resolve();

export function findXWindow(
  windowId: number,
  size: { width: number; height: number },
  closed: Promise<void>,
): Promise<FoundWindow | undefined> {
  const search = lastSearch.then(async () => {
    const found = x11.call("findPlacedWindow", farAway);
    const answer = Promise.race([found, closed]);
    // Repeated, because a window manager may have placed the window before it was held back.
    for (let left = farAway; ; left++) {
      const bounds = { ...size, left, top: 0 };
      await engine.browser.send("Browser.setWindowBounds", { windowId, bounds });
      const isLate = sleep(patience, "late" as const, { ref: false });
      const result = await Promise.race([answer, isLate]);
      if (result !== "late") return result ?? undefined;
      await x11.call("followPresent");
    }
  });
  lastSearch = search.catch(() => {});
  return search;
}
