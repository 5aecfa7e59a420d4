/*
 * Compares the time of a key press in an editor with thousands of lines to that in an empty one.
 * Both editors are mounted in the same document and take turns, so they share the page's
 * conditions. Each press is timed from within an animation frame until the first message after it,
 * and the medians of all counted presses form the reported ratio.
 */
import { createRef } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { test } from "vitest";
import RichTextEditor, { type RichTextEditorHandle } from "@/components/rich-text-editor";
import "@/style/index.css";
import { medianOf, report } from "./ratio";

const LINES = 5000;
const ROUNDS = 5;
const PRESSES = 50;

function openEditor(gid: string): RichTextEditorHandle {
  const holder = document.createElement("div");
  holder.style.cssText = "width: 600px; height: 160px; overflow: auto";
  document.body.append(holder);
  const ref = createRef<RichTextEditorHandle>();
  const chat = { gid, isGroupOrSystem: true };
  // Renders synchronously, since the handle is read from the ref right afterwards.
  flushSync(() => createRoot(holder).render(<RichTextEditor ref={ref} chat={chat} />));
  if (!ref.current) throw new Error("The editor has no handle.");
  return ref.current;
}

/** Time from a key press until the letter is painted. */
const timePress = ({ port1, port2 }: MessageChannel): Promise<number> =>
  new Promise((resolve) =>
    requestAnimationFrame(() => {
      const start = performance.now();
      port1.onmessage = () => resolve(performance.now() - start);
      document.execCommand("insertText", false, "x");
      // The message is handled in a task of its own, after the frame callback has returned, so the
      // time can include the layout and painting of that frame.
      port2.postMessage(null);
    }),
  );

async function timePresses({ editor }: RichTextEditorHandle): Promise<number[]> {
  const channel = new MessageChannel();
  const times: number[] = [];
  editor?.view.focus();
  // The first press after the change of focus isn't counted.
  await timePress(channel);
  for (let press = 0; press < PRESSES; press += 1) times.push(await timePress(channel));
  return times;
}

test.each([
  ["at the end", 1],
  ["in the middle", 0.5],
])(`a key press in ${LINES} lines, %s`, async (place, share) => {
  const empty = openEditor("empty");
  const full = openEditor("full");
  const lines = Array.from({ length: LINES }, (_, index) => `  const line${index} = "<b>";`);
  full.insertText(lines.join("\n"));
  const size = full.editor?.state.doc.content.size ?? 0;
  // A share of 1 puts the cursor at the end. With 0.5, a document of size 1001 gives position 500,
  // as positions must be whole numbers.
  full.editor?.commands.setTextSelection(Math.floor(size * share));
  const times = { empty: [] as number[], full: [] as number[] };
  for (let round = 0; round <= ROUNDS; round += 1) {
    const [base, own] = [await timePresses(empty), await timePresses(full)];
    // Round 0 only warms up, which leaves 5 rounds of 50 presses, or 250 times for each editor.
    if (round === 0) continue;
    times.empty.push(...base);
    times.full.push(...own);
  }
  report(
    `a key press in ${LINES} lines, ${place}`,
    medianOf(times.full) / medianOf(times.empty),
    2,
  );
});
