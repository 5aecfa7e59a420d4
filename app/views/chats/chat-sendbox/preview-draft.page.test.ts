import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test } from "vitest";
import { loadEmoji } from "@/components/emoji";
import { enter, getChat, leave, list } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { setDebugLogLevel } from "@/utils/debug";
import { readDraft } from "./draft";
import { previewDraft } from "./preview-draft";

setDebugLogLevel(0);

beforeEach(async () => {
  await initLang();
  await loadEmoji();
  await enter();
});
afterEach(leave);

test("the preview shows the messages as they will be sent: texts, pictures and a single emoji", async () => {
  list({ gid: "g" });
  const src = document.createElement("canvas").toDataURL();
  const text = (value: string) => ({ type: "paragraph", content: [{ type: "text", text: value }] });
  const picture = { type: "image", attrs: { src, alt: "a.png" } };
  const content = [text("https://a.b"), picture, text("😄")];
  await previewDraft(readDraft({ type: "doc", content }), getChat("g"), () => {});
  const shown = () => [...document.querySelectorAll("[role=dialog] .app-message-bubble")];
  await expect.poll(shown).toHaveLength(3);
  const [address, image, emoji] = shown();
  expect(address?.querySelector(".app-message-content-text")?.textContent).toBe("https://a.b");
  expect(image?.querySelector("img")?.src).toBe(src);
  expect(emoji?.querySelector(".app-message-content-emotion")).not.toBeNull();
});
