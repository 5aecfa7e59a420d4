import "@/platform/testing/bridge";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { ChatMessage } from "@/core/im/chat-message";
import { getChatMessageSummaryText } from "@/core/im/chat-message-helper";
import { enter, leave } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { getCurrentUserID } from "@/core/profile";
import MessageContent from ".";

test("a text that has hung the page twice is shown without formatting, others as usual", async () => {
  await initLang();
  await enter();
  const keyOf = (record: unknown) => `DRAWING::${getCurrentUserID()}::${record}`;
  const read = () => ["g", 7, 8, 9].map((record) => localStorage.getItem(keyOf(record)));
  localStorage.setItem(keyOf("g"), "1");
  localStorage.setItem(keyOf(7), "1");
  const page = document.body.appendChild(document.createElement("div"));
  const root = createRoot(page);
  const text = { cgid: "g", contentType: "text" };
  const messages = [
    new ChatMessage({ ...text, id: 7, content: "**word 7**" }),
    new ChatMessage({ ...text, id: 8, content: "**word 8**" }),
    new ChatMessage({ ...text, id: 9, content: ":smile:", contentType: "emotion" }),
  ];
  root.render(messages.map((message) => <MessageContent key={message.id} message={message} />));
  await vi.waitFor(() => expect(page.querySelector("strong")?.textContent).toBe("word 8"));
  expect(page.textContent).toContain("**word 7**");
  expect(messages.map((message) => getChatMessageSummaryText(message))[0]).toBe("**word 7**");
  expect(read()).toEqual(["2", "1", "1", null]);
  await vi.waitFor(() => expect(read()).toEqual([null, "1", null, null]));
  root.unmount();
  await leave();
});
