import { createLog } from "@dev-server/company/samples/texts";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { test } from "vitest";
import "@/style/index.css";
import { cutText } from "@/utils/cut-text";
import TextView from "@/views/texteditor/text-view";
import "@/views/texteditor/texteditor.css";
import { readWork, watchMainThread } from "./main-thread";
import { compare, report, undisturbed } from "./ratio";

const SHORT = 200_000;
const ROUNDS = 7;
const FRAMES = 40;
/** Pixels a frame: a turn of the wheel. */
const STEP = 97;

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

/** The work of the slowest frame, in milliseconds, while somebody scrolls and jumps. */
async function scrollThrough(text: string): Promise<number> {
  const holder = document.body.appendChild(document.createElement("div"));
  holder.className = "app-texteditor-content";
  const root = createRoot(holder);
  flushSync(() => root.render(<TextView type="text" codeLang={undefined} text={text} />));
  await nextFrame();
  let slowest = 0;
  for (let frame = 0; frame < FRAMES; frame++) {
    const isJump = frame % 8 === 7;
    const before = await readWork();
    holder.scrollTop = isJump ? (holder.scrollHeight * frame) / FRAMES : holder.scrollTop + STEP;
    await nextFrame();
    slowest = Math.max(slowest, (await readWork()) - before);
  }
  root.unmount();
  holder.remove();
  return slowest;
}

test("scrolling a log of 20 MB", async () => {
  const log = createLog();
  await watchMainThread();
  const times: Record<"short" | "long", number[]> = { short: [], long: [] };
  for (let round = 0; round <= ROUNDS; round++) {
    const [short, long] = [await scrollThrough(log.slice(0, SHORT)), await scrollThrough(log)];
    if (round === 0) continue;
    times.short.push(short);
    times.long.push(long);
  }
  const [short, long] = [undisturbed(times.short), undisturbed(times.long)];
  console.log(`slowest frame: ${short.toFixed(1)} → ${long.toFixed(1)} ms`);
  report("the slowest frame of a log of 20 MB beside one of 200 kB", long / short, 2);
});

test("splitting a text of 20 MB without line breaks", () => {
  const lines = createLog();
  const line = lines.replaceAll("\n", " ");
  return compare({
    name: "a text in one line beside one with many",
    baseline: () => cutText(lines),
    subject: () => cutText(line),
    atMost: 3,
  });
});
