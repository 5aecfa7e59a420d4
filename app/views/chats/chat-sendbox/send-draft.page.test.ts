import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { EXPIRATION_TIME } from "@/core/im/chat-message";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, getChat, leave, list } from "@/core/im/testing/account";
import { unsentWords } from "@/core/im/unsent-words";
import { initLang } from "@/core/lang";
import { socket } from "@/core/server/app-socket";
import platform from "@/platform";
import { setDebugLogLevel } from "@/utils/debug";
import { readDraft } from "./draft";
import { sendCodeInOrder, sendDraft } from "./send-draft";

setDebugLogLevel(0);
beforeEach(async () => {
  await initLang();
  await enter();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

const PIXEL =
  "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";
/** Decoders ignore data after the end of a picture. */
const LARGE_PICTURE = `data:image/png;base64,${btoa(atob(PIXEL.split(",")[1] ?? "") + "\0".repeat(20_000))}`;

test("content that can't be sent to a closed chat returns to the send box, including small pictures", async () => {
  list({ gid: "closed", committers: "2" });
  const text = { type: "paragraph", content: [{ type: "text", text: "hello" }] };
  const image = { type: "image", attrs: { src: PIXEL, alt: "a.png" } };
  for (const node of [text, image]) {
    const box = { read: () => [], prepend: vi.fn() };
    unsentWords.drafts.attach("closed", box);
    const draft = readDraft({ type: "doc", content: [node] });
    expect(await sendDraft(draft, { gid: "closed", isBot: false })).toBeInstanceOf(Error);
    expect(box.prepend.mock.calls).toEqual([[[node]]]);
  }
});

test("text and code after a picture are shown immediately, but only sent after the picture", async () => {
  const user = await enter();
  user.uploadFileSize = 1e6;
  list({ gid: "a" });
  const sent: string[] = [];
  vi.spyOn(socket, "isConnected", "get").mockReturnValue(true);
  vi.spyOn(socket, "sendAndListen").mockImplementation(async (request) => {
    const { params } = request as unknown as {
      params: [{ content: string; contentType: string }[]];
    };
    sent.push(...params[0].map((one) => (one.contentType === "image" ? "picture" : one.content)));
    return undefined as never;
  });
  let arrive = (): void => {};
  vi.spyOn(platform.modules.net, "uploadFile").mockImplementation(
    () =>
      new Promise((resolve) => {
        arrive = () => resolve({ id: 7 });
      }),
  );
  const line = (text: string) => ({ type: "paragraph", content: [{ type: "text", text }] });
  const picture = { type: "image", attrs: { src: LARGE_PICTURE, alt: "a.png" } };
  const write = (...content: object[]) =>
    sendDraft(readDraft({ type: "doc", content }), { gid: "a", isBot: false });

  const content = [line("before"), picture, line("behind")];
  const code = { lang: "", code: "x < 1", name: "" };
  const done = [write(...content), write(line("next")), sendCodeInOrder(code, { gid: "a" })];
  const waiting = () =>
    getChat("a").localMessagesList.map((id) => {
      const { content, isSending } = chatMessagesStore.peekCacheItem(id) ?? {};
      return [content, isSending];
    });
  vi.spyOn(Date, "now").mockReturnValue(Date.now() + 2 * EXPIRATION_TIME);
  expect(waiting()).toEqual([
    ["before", false],
    ["behind", true],
    ["next", true],
    [JSON.stringify(code), true],
  ]);
  await vi.waitFor(() => expect(platform.modules.net.uploadFile).toHaveBeenCalled());
  await expect.poll(() => sent).toEqual(["before"]);
  arrive();
  await Promise.all(done);
  expect(sent).toEqual(["before", "picture", "behind", "next", JSON.stringify(code)]);
});
