import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { expect, test } from "vitest";
import { initLang } from "@/core/lang";
import ChatSendCodePanel from "./chat-send-code";

test("whoever pastes more code than fits is told that its end is missing", async () => {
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
