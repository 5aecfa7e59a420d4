import "@/platform/testing/bridge";
import { beforeAll, expect, test, vi } from "vitest";
import { loadEmoji } from "@/components/emoji";
import { ChatMessage } from "@/core/im/chat-message";
import { socket } from "@/core/server/app-socket";
import { createTodo, createTodoFromMessage, nameTodo } from ".";

beforeAll(loadEmoji);

const LINES = "Check the signature\nthen answer";

test.each([
  ["the first line", LINES, "", "Check the signature"],
  ["what is marked in it", LINES, "answer", "answer"],
  ["not what is marked elsewhere", LINES, "another", "Check the signature"],
  ["all of what begins with an empty line", "\na", "", "\na"],
  ["145 signs", "x".repeat(145), "", "x".repeat(145)],
  ["of 146 signs 144", "x".repeat(146), "", "x".repeat(144)],
])("the name of a to-do is created from %s", (_, shown, selected, name) => {
  expect(nameTodo(shown, selected)).toBe(name);
});

const openFrame = (): Document => {
  const frame = document.createElement("iframe");
  document.body.append(frame);
  return frame.contentDocument ?? document;
};

test.each([
  ["of the chat", () => document],
  ["in another window", openFrame],
])("a message %s as a draft: the name has no formatting, the description has", (_, open) => {
  const page = open();
  const bubble = document.createElement("div");
  bubble.id = "message-7";
  const content = document.createElement("div");
  content.className = "content";
  for (const line of ["Call", "Tom"]) {
    const paragraph = document.createElement("p");
    paragraph.textContent = line;
    content.append(paragraph);
  }
  bubble.append(content);
  page.body.append(bubble);
  const message = new ChatMessage({
    id: 7,
    contentType: "text",
    content: "**Call**\n\n[@Tom](@#2) :smile: 00:ab:cd:ef:01:23 `a:id:5`",
  });
  const desc = "**Call**\n\n@Tom 😄 00:ab:cd:ef:01:23 `a:id:5`";
  expect(createTodoFromMessage(message, page)).toEqual({ name: "Call", desc });
  bubble.remove();
});

test("the server receives the description as sanitized HTML and as source", async () => {
  const ask = vi.spyOn(socket, "sendAndListen").mockResolvedValue({ id: 3 } as never);
  const desc = "**a** <img src=x onerror=alert(1)>\nb";
  expect(await createTodo({ name: "Call", date: "2026-03-01", desc })).toEqual({ id: 3 });
  const [{ method, params }] = ask.mock.lastCall as unknown as [
    { method: string; params: [Record<string, string>] },
  ];
  expect([method, params[0].type]).toEqual(["todoUpsert", "custom"]);
  const saved = new DOMParser().parseFromString(params[0].desc ?? "", "text/html");
  expect(saved.querySelector("strong")?.textContent).toBe("a");
  expect(saved.querySelector("[onerror]")).toBeNull();
  expect(saved.querySelector(".krt-todo-source")?.textContent).toBe(desc);
});
