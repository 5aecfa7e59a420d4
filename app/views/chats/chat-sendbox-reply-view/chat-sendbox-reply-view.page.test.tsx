import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { onSendContentToChat } from "@/core/im/send-box-bridge";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { getAllUserConfig } from "@/core/profile";
import { setDebugLogLevel } from "@/utils/debug";
import ChatSendboxReplyView from ".";

setDebugLogLevel(0);
beforeEach(async () => {
  await initLang();
  await enter();
  list({ gid: "a" });
});
afterEach(leave);

const said = (id: number, user: number, data: object) => ({
  ...{ id, index: id, gid: `m${id}`, cgid: "a", user, date: 1_700_000_000_000, data },
  ...{ type: "normal", contentType: "plain", content: `text ${id}` },
});

test("names the sender of the message, also a program, and disappears after replying", async () => {
  const messages = [said(1, 2, {}), said(2, 0, { sender: { id: "ci", name: "Builds" } })];
  chatMessagesStore.store(messages, { putToDatabase: false });
  draw(<ChatSendboxReplyView gid="a" />);
  for (const [id, text] of [
    [1, "Tom: text 1"],
    [2, "Builds: text 2"],
    [null, ""],
  ] as const) {
    getAllUserConfig()?.setChatReplyTo("a", id);
    await vi.waitFor(() => expect(stage.textContent).toBe(text));
  }
});

test("closing it returns the focus to the send box", async () => {
  chatMessagesStore.store([said(1, 2, {})], { putToDatabase: false });
  const takeKeyboard = vi.fn();
  onSendContentToChat("a", takeKeyboard);
  getAllUserConfig()?.setChatReplyTo("a", 1);
  draw(<ChatSendboxReplyView gid="a" />);
  await vi.waitFor(() => expect(stage.querySelector("button, .btn")).not.toBeNull());
  stage.querySelector<HTMLElement>("button, .btn")?.click();
  await vi.waitFor(() => expect(stage.textContent).toBe(""));
  expect(takeKeyboard).toHaveBeenCalledOnce();
});
