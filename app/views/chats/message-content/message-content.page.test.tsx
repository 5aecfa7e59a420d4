import "@/platform/testing/bridge";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { ChatMessage } from "@/core/im/chat-message";
import { getChatMessageSummaryText } from "@/core/im/chat-message-helper";
import { startDrawnMessages } from "@/core/im/drawn-messages";
import { enter, leave } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { getCurrentUserID } from "@/core/profile";
import MessageContent from ".";

test("after a hang, messages are drawn one after the other, and only the one that hangs again is plain", async () => {
  await initLang();
  await enter();
  const start = `DRAWING::${getCurrentUserID()}::`;
  const list = () => Object.keys(localStorage).flatMap((key) => key.split(start)[1] ?? []);
  // The last one is from an earlier version.
  for (const record of ["g", "g::7", "8"]) localStorage.setItem(`${start}${record}`, "1");
  const stop = startDrawnMessages();
  const page = document.body.appendChild(document.createElement("div"));
  const root = createRoot(page);
  const messages = [7, 8, 9].map(
    (id) => new ChatMessage({ cgid: "g", id, contentType: "text", content: `**word ${id}**` }),
  );
  const recalled = new ChatMessage({ cgid: "g", id: 7, deleted: true, content: "" });
  const measured: unknown[] = [];
  const measure = Element.prototype.getBoundingClientRect;
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockImplementation(function (this: Element) {
    const drawn = page.textContent?.match(/word \d/g)?.join();
    measured.push([drawn, ...list().filter((record) => /g::[89]/.test(record))]);
    return measure.call(this);
  });
  root.render(messages.map((message) => <MessageContent key={message.id} message={message} />));
  await vi.waitFor(() => expect(page.querySelectorAll("strong")).toHaveLength(2));
  expect(measured).toContainEqual(["word 7,word 8", "g::8"]);
  expect(measured).toContainEqual(["word 7,word 8,word 9", "g::9"]);
  const summaries = messages.map((message) => getChatMessageSummaryText(message));
  expect(summaries).toEqual(["**word 7**", "word 8", "word 9"]);
  await vi.waitFor(() => expect(list().sort()).toEqual(["8", "g::7"]));
  root.render(<MessageContent message={recalled} />);
  await vi.waitFor(() => expect(page.textContent).toContain("撤回"));
  root.unmount();
  stop();
  await leave();
});
