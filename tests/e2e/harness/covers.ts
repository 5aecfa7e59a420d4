import { setTimeout as sleep } from "node:timers/promises";
import type { XConnection } from "@host/x11/connection";

const VIEWABLE = 2;

/** Lists the windows that cover a whole display without a window manager. */
export async function listCovers({ ask, root }: XConnection, height: number): Promise<number[]> {
  const { children } = await ask<{ children: number[] }>("QueryTree", root);
  const covers = await Promise.all(
    children.map(async (id) => {
      const [attributes, size] = await Promise.all([
        ask<Record<string, number>>("GetWindowAttributes", id),
        ask<{ width: number; height: number }>("GetGeometry", id),
      ]);
      const { mapState, overrideRedirect } = attributes;
      const isCover = mapState === VIEWABLE && overrideRedirect === 1;
      return isCover && size.height === height && size.width > height / 2 ? [id] : [];
    }),
  );
  return covers.flat();
}

/**
 * Waits until `count` displays are covered and one of the covers has the focus. Returns the time
 * when they were covered, as `performance.now()` gives it.
 */
export async function waitForCovers(
  desktop: XConnection,
  count: number,
  height: number,
): Promise<number> {
  let coveredAt = 0;
  for (const end = Date.now() + 120_000; ; await sleep(1)) {
    const [covers, { focus }] = await Promise.all([
      listCovers(desktop, height).catch((): number[] => []),
      desktop.ask<{ focus: number }>("GetInputFocus"),
    ]);
    if (covers.length === count) coveredAt ||= performance.now();
    if (coveredAt && covers.includes(focus)) return coveredAt;
    if (Date.now() > end) throw new Error(`${covers.length} of ${count} displays are covered.`);
  }
}
