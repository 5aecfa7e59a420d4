import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { enter, getChat, leave, list, push } from "@/core/im/testing/account";
import { lang } from "@/core/lang";
import platform from "@/platform";
import { setDebugLogLevel } from "@/utils/debug";
import { ChatMessageImageObtainer } from ".";

setDebugLogLevel(0);
lang.change("en", { "file.downloadFailed": "failed" });

const said = (index: number, fields: object = {}) => ({
  ...{ id: 100 + index, index, gid: `m${index}`, cgid: "g", user: 2, date: 1_700_000_000 },
  ...{ type: "normal", contentType: "image", data: "" },
  content: JSON.stringify({ type: "base64", content: `data:image/png;base64,${index}` }),
  ...fields,
});

beforeEach(async () => {
  await enter();
  list({ gid: "g", lastMessageInfo: said(1) });
});
afterEach(leave);

test("steps through the pictures of a chat and skips recalled ones", async () => {
  push("messageSend", [said(2, { contentType: "plain" }), said(3), said(4), said(5)]);
  getChat("g").showOlder([1, 2, 3, 4, 5]);
  const pictures = new ChatMessageImageObtainer("g", 103);
  const first = await pictures.obtainCurrent();
  if (!first) throw new Error("There is no picture.");
  expect(first).toMatchObject({ src: "data:image/png;base64,3", prev: true, next: true });
  push("messageRetract", [said(4, { deleted: true, content: "" })]);
  const next = await pictures.obtainNext(first);
  expect(next).toMatchObject({ src: "data:image/png;base64,5", next: false });
  expect(next && (await pictures.obtainPrev(next))).toBe(first);
});

test("a picture that couldn't be loaded is available after loading it again", async () => {
  const content = JSON.stringify({ id: 7, name: "a.png", send: true });
  push("messageSend", [said(2, { content })]);
  const download = vi.spyOn(platform.modules.net, "downloadFile").mockRejectedValueOnce("offline");
  const pictures = new ChatMessageImageObtainer("g", 102, { src: "https://a.b/c" });
  const picture = await pictures.obtainCurrent();
  expect(picture).toMatchObject({ src: undefined, errorMessage: "failed" });
  download.mockImplementation(async (_, file) => {
    file.setCachePath("/tmp/a.png");
    return file;
  });
  const again = picture && (await pictures.obtain(picture));
  expect(again).toMatchObject({ src: expect.stringContaining("/tmp/a.png"), errorMessage: "" });
  download.mockRestore();
});
