/** Measures how long a page takes to show the effect of a key. */
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { medianOf } from "./ratio";

declare global {
  var timeKey: (selector: string) => void;
  /** Milliseconds from a key press until its effect is painted. */
  var shownAfter: Promise<number>;
  var whenDrawn: () => Promise<number>;
}

export const ROUNDS = 25;

/** Runs in the page. */
export function addClocks(): void {
  window.whenDrawn = () =>
    new Promise((resolve) => {
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve(performance.now());
        port2.postMessage(null);
      });
    });
  window.timeKey = (selector) => {
    const place = document.querySelector(selector);
    if (!place) throw new Error(`There is no ${selector}.`);
    let start = 0;
    const begin = () => {
      start = performance.now();
    };
    addEventListener("keydown", begin, { capture: true, once: true });
    window.shownAfter = new Promise((resolve) => {
      const observer = new MutationObserver(() => {
        if (!start) return;
        observer.disconnect();
        whenDrawn().then((end) => resolve(end - start));
      });
      observer.observe(place, { childList: true, subtree: true, characterData: true });
    });
  };
}

export async function press(place: Page, key: string, selector: string): Promise<number> {
  await place.evaluate((wanted) => timeKey(wanted), selector);
  await place.keyboard.press(key);
  return place.evaluate(() => shownAfter);
}

export async function typeLetters(place: Page, selector: string): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    times.push(await press(place, "a", selector));
    await sleep(30);
  }
  return medianOf(times);
}
