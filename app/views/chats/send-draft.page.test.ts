import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test } from "vitest";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { setDebugLogLevel } from "@/utils/debug";
import { readDraft } from "./draft";
import { sendDraft } from "./send-draft";

setDebugLogLevel(0);
beforeEach(async () => {
  await initLang();
  await enter();
});
afterEach(leave);

const PIXEL =
  "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

test("what a closed chat refuses goes back into the box, a small picture too", async () => {
  list({ gid: "closed", committers: "2" });
  const text = { type: "paragraph", content: [{ type: "text", text: "hello" }] };
  const image = { type: "image", attrs: { src: PIXEL, alt: "a.png" } };
  for (const node of [text, image]) {
    const draft = readDraft({ type: "doc", content: [node] });
    const refused = await sendDraft(draft, { gid: "closed", isBot: false });
    expect(refused?.part).toBe(draft.parts[0]);
  }
});
