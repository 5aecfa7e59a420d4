import { expect, test } from "vitest";
import type { PlainMessage } from "@/core/im/chat-message";
import { describeLastMessage, type LastMessageFacts } from "./last-message-line";

const ME = 1;
const COLLEAGUE = 7;
const BULLETIN = 40;

type Given = Partial<Omit<LastMessageFacts, "message">> & { readonly message?: object | null };

function describe({ message = {}, ...facts }: Given) {
  const common = { id: 39, user: COLLEAGUE, type: "normal", contentType: "text", content: "hi" };
  return describeLastMessage({
    isTyping: false,
    unreadCount: 0,
    isGroup: true,
    bulletinID: BULLETIN,
    currentUserID: ME,
    summarize: ({ deleted, content }) => (deleted ? "[recalled]" : (content ?? "")),
    ...facts,
    message: message && ({ ...common, ...message } as unknown as PlainMessage),
  });
}

const text = (words: string) => ({ kind: "text", text: words });
const NOTHING = { kind: "empty" };

test.each<[what: string, given: Given, line: object]>([
  ["somebody writes", { isTyping: true, message: null }, { kind: "typing" }],
  ["no message yet", { message: null }, NOTHING],
  [
    "a notice with its sender",
    { message: { type: "notify", data: { sender: { realname: "Ann", name: "a" }, title: "New" } } },
    text("Ann: New"),
  ],
  ["a notice without one", { message: { type: "notify", title: "New" } }, text("New")],
  [
    "a notice that has only a text",
    {
      message: { type: "notification", data: { sender: { realname: "Tickets" } } },
      summarize: () => "@Ann, it is done",
    },
    text("Tickets: @Ann, it is done"),
  ],
  ["a colleague in a group", {}, { kind: "colleague", memberID: COLLEAGUE, text: "hi" }],
  ["a bot in a group", { nameForeignSender: () => "Bot" }, text("Bot: hi")],
  ["oneself in a group", { message: { user: ME } }, { kind: "mine", text: "hi" }],
  ["oneself alone with somebody", { message: { user: ME }, isGroup: false }, text("hi")],
  [
    "a recalled message",
    { message: { content: "", deleted: true }, isGroup: false },
    text("[recalled]"),
  ],
  ["a message that says nothing", { message: { content: "" } }, NOTHING],
  [
    "an invitation to a meeting",
    { message: { content: '{"type":"conferenceInvite"}', title: "Stand-up" }, isGroup: false },
    text("Stand-up"),
  ],
  [
    "a new announcement has a line of its own",
    { message: { id: BULLETIN }, unreadCount: 1 },
    NOTHING,
  ],
  [
    "a read announcement",
    { message: { id: BULLETIN } },
    { kind: "colleague", memberID: COLLEAGUE, text: "hi" },
  ],
  ["one's own announcement", { message: { id: BULLETIN, user: ME } }, NOTHING],
])("the second line of a chat's row: %s", (_, given, line) => {
  expect(describe(given)).toEqual(line);
});
