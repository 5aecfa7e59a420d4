import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { expect, test } from "vitest";
import { fileRTCReceiveManager } from "@/core/files/file-rtc-managers";
import type { RTCTransferFile } from "@/core/files/file-rtc-model";
import { initLang } from "@/core/lang";
import { ChatTransfersByRTCResponder } from ".";

const CHAT = "1&2";

function offer(count: number): void {
  const files = Array.from({ length: count }, (_, index): RTCTransferFile => {
    const people = { sender: 2, receiver: 1 };
    return { id: `${index}`, name: `${index}.txt`, size: 1, status: "pending", ...people };
  });
  fileRTCReceiveManager.setReceivingFiles(CHAT, new Map(files.map((file) => [file.id, file])));
}

test("an offer of many files only renders the visible rows, and the others when they are reached", async () => {
  await initLang();
  draw(
    <div className="app-chat-transfers">
      <ChatTransfersByRTCResponder cgid={CHAT} />
    </div>,
  );
  const rows = () => stage.querySelectorAll(".app-transfer-item").length;
  offer(20_000);
  await expect.poll(rows).toBeGreaterThan(0);
  expect(rows()).toBeLessThan(100);
  const before = rows();
  stage.querySelector(".app-chat-transfers")?.scrollTo(0, 1e6);
  await expect.poll(rows).toBeGreaterThan(before);
  offer(0);
  await expect.poll(rows).toBe(0);
});
