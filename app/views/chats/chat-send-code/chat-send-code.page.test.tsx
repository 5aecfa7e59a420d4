import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { createRef } from "react";
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { loadEmoji } from "@/components/emoji";
import { createCodeMessage } from "@/core/im/im-server/message-builders";
import { enter, getChat, leave, list } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { emitUserLoginEvent } from "@/core/profile";
import { showChatCodeDialog } from "@/views/chats/chat-send-code-dialog";
import ChatSendCodePanel, { type ChatSendCodeHandle } from ".";

test("a warning is shown if pasted code is too long and was truncated", async () => {
  await initLang();
  draw(<ChatSendCodePanel defaultValue={JSON.stringify({ code: "x".repeat(10) })} />);
  const field = stage.querySelector("textarea");
  const notices = () => document.querySelectorAll(".messager").length;
  const paste = (length: number): void => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", "y".repeat(length));
    field?.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true }));
  };
  field?.setSelectionRange(0, 3);
  paste(19_993);
  expect(notices()).toBe(0);
  paste(19_994);
  await expect.poll(notices).toBe(1);
});

test("Tab indents code, but leaves the empty field", async () => {
  draw(<ChatSendCodePanel defaultValue={JSON.stringify({ code: "a\nb\nc" })} />);
  const field = stage.querySelector("textarea");
  // The panel moves the cursor to the end when it takes the focus.
  await expect.poll(() => document.activeElement).toBe(field);
  await userEvent.keyboard("{Tab}d");
  field?.setSelectionRange(1, 4);
  await userEvent.keyboard("{Tab}");
  expect(field?.value).toBe("\ta\n\tb\nc\td");
  field?.select();
  await userEvent.keyboard("{Backspace}{Tab}");
  expect(document.activeElement).not.toBe(field);
});

test("code that is edited again contains its emoji, and is sent in the same format", async () => {
  await loadEmoji();
  const stored = "ok(); // ^TAVO_EMOJI:smile:$";
  const panel = createRef<ChatSendCodeHandle>();
  draw(<ChatSendCodePanel ref={panel} defaultValue={JSON.stringify({ code: stored })} />);
  expect(stage.querySelector("textarea")?.value).toBe("ok(); // 😄");
  const message = createCodeMessage(panel.current?.submit() ?? "", { gid: "a" });
  expect(message.codeContent?.code).toBe(stored);
});

test("code that was typed before a change of account isn't shown to the next user", async () => {
  const user = await enter();
  list({ gid: "a" });
  showChatCodeDialog(getChat("a"), { defaultValue: JSON.stringify({ code: "secret" }) });
  const field = () => document.querySelector(".app-chat-code-dialog textarea");
  await expect.poll(field).not.toBeNull();
  emitUserLoginEvent("swap", user, true);
  await expect.poll(field).toBeNull();
  await leave();
});
