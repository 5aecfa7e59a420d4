/*
 * Measures how long the page stays blocked while code is drawn and highlighted, for 10,000 lines
 * beside 200. In longestPause a message channel keeps posting to itself, and late messages reveal
 * the pauses, until the end of the code has its colours. The medians of seven alternating rounds
 * are then compared.
 */
import { createRoot } from "react-dom/client";
import { test } from "vitest";
import HighlightCode from "@/components/highlight-code";
import "@/style/index.css";
import { report } from "./ratio";

const ROUNDS = 7;
/** Ignores the longest tenth of the pauses, which other programs cause. */
const COUNTED = 0.9;
/** Milliseconds. Shorter pauses come from the measurement itself. */
const NOTICED = 2;

/**
 * Sorts the given array in place. Seven times with a share of 0.5 give index 3, the middle one. An
 * empty list gives 0, so code drawn without a noticeable pause counts as no pause.
 */
const pick = (times: number[], share: number): number =>
  times.sort((a, b) => a - b)[Math.floor(times.length * share)] ?? 0;

const createCode = (lines: number): string =>
  Array.from(
    { length: lines },
    (_, index) => `  const line${index} = call("${index}", [1]); // x`,
  ).join("\n");

/** Whether the end of the code is highlighted. */
function isColoured(holder: Element): boolean {
  // The last element may be a part that groups several tokens, in which case its own last child is
  // examined.
  const last = holder.querySelector("code")?.lastElementChild;
  const token = last?.className === "part" ? last.lastElementChild : last;
  return Boolean(token?.getAttribute("style"));
}

/** The longest time that the page is blocked while a code is drawn and highlighted. */
async function longestPause(code: string): Promise<number> {
  const holder = document.createElement("div");
  holder.style.cssText = "width: 600px; height: 300px; overflow: auto";
  document.body.append(holder);
  const root = createRoot(holder);
  // A posted message is handled as soon as the main thread is free, without the minimum delay of
  // nested timers, so the gap between two messages shows how long the thread was busy.
  const { port1, port2 } = new MessageChannel();
  const pauses: number[] = [];
  let last = performance.now();
  const done = new Promise<void>((resolve) => {
    port1.onmessage = () => {
      const now = performance.now();
      if (now - last > NOTICED) pauses.push(now - last);
      last = now;
      if (isColoured(holder)) resolve();
      else port2.postMessage(null);
    };
    // Starts the clock's loop before rendering, so that the first drawing is covered as well.
    port2.postMessage(null);
  });
  root.render(<HighlightCode code={code} lang="ts" />);
  await done;
  root.unmount();
  holder.remove();
  return pick(pauses, COUNTED);
}

test("highlighting 10,000 lines", async () => {
  const [short, long] = [createCode(200), createCode(10_000)];
  // Two runs go unrecorded, so that loading and first use don't count for the short code.
  await longestPause(short);
  await longestPause(short);
  const times: Record<"short" | "long", number[]> = { short: [], long: [] };
  for (let round = 0; round < ROUNDS; round += 1) {
    times.short.push(await longestPause(short));
    times.long.push(await longestPause(long));
  }
  report(
    "the longest pause while 10,000 lines are coloured",
    pick(times.long, 0.5) / pick(times.short, 0.5),
    3,
  );
});
