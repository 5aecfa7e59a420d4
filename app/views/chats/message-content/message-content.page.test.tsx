import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { ChatMessage } from "@/core/im/chat-message";
import { getChatMessageSummaryText } from "@/core/im/chat-message-helper";
import { startDrawnMessages } from "@/core/im/drawn-messages";
import { enter, leave } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { getCurrentUserID } from "@/core/profile";
import "@/style/index.css";
import MessageContent from ".";

test("after a hang, each text is laid out alone first, and only the one that hangs again is plain", async () => {
  await initLang();
  await enter();
  const start = `DRAWING::${getCurrentUserID()}::`;
  const list = () => Object.keys(localStorage).flatMap((key) => key.split(start)[1] ?? []);
  for (const record of ["g", "g@7"]) localStorage.setItem(`${start}${record}`, "1");
  const stop = startDrawnMessages();
  const page = document.body.appendChild(document.createElement("div"));
  const root = createRoot(page);
  const messages = [7, 8, 9].map((id) => {
    const content = `**word ${id}**`;
    return new ChatMessage({ cgid: "g", id, index: id, contentType: "text", content });
  });
  const measured: unknown[] = [];
  const measure = Element.prototype.getBoundingClientRect;
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockImplementation(function (this: Element) {
    if (this !== document.body) measured.push([this.textContent?.trim(), ...list().sort()]);
    return measure.call(this);
  });
  root.render(messages.map((message) => <MessageContent key={message.id} message={message} />));
  await vi.waitFor(() => expect(page.querySelectorAll("strong")).toHaveLength(2));
  expect(measured).toEqual([
    ["word 8", "g", "g@7", "g@8"],
    ["word 9", "g", "g@7", "g@9"],
  ]);
  expect(page.textContent).toContain("**word 7**");
  const summaries = messages.map((message) => getChatMessageSummaryText(message));
  expect(summaries).toEqual(["**word 7**", "word 8", "word 9"]);
  await vi.waitFor(() => expect(list()).toEqual(["g@7"]));
  root.unmount();
  stop();
  await leave();
});

test("headings, code and names of files have the size that was chosen for the text", async () => {
  await initLang();
  await enter();
  const contents = {
    text: "# Title\n\n```js\nlet answer;\n```",
    file: JSON.stringify({ name: "Offer.txt", size: 7 }),
  };
  const messages = Object.entries(contents).map(
    ([contentType, content], id) =>
      new ChatMessage({ cgid: "g", id, index: id, contentType, content }),
  );
  stage.style.fontSize = "36px";
  draw(messages.map((message) => <MessageContent key={message.id} message={message} />));
  const heightOf = (selector: string): number =>
    stage.querySelector<HTMLElement>(selector)?.offsetHeight ?? 0;
  await vi.waitFor(() => expect(heightOf("pre code")).toBeGreaterThan(30));
  expect(["h1", ".title"].filter((selector) => heightOf(selector) < 36)).toEqual([]);
  await leave();
});
