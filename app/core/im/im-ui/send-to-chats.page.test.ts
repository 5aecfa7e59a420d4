/*
 * Checks how files, texts and forwarded messages reach chats, with the server and the dialogs
 * replaced by fakes. The fakes write to shared variables: dialogs, direct transfers and the send
 * box add a line to `log`, while the socket puts the messages of each "messageSend" request into
 * `sent`. Tests steer them through `answer` and `refused`, then compare the records with the
 * expected order. The variables are reset and a new account is entered before each test, so no
 * test depends on an earlier one.
 */
import "@/platform/testing/bridge";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { registerCommand } from "@/core/commander";
import { dialogs } from "@/core/dialogs";
import { ChatMessage } from "@/core/im/chat-message";
import { createNotificationMessage } from "@/core/im/chat-message/notification-message";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { sendBroadcastChatMessage, sendTextMessage } from "@/core/im/im-server/send-message";
import { forwardMessage, shareToChats } from "@/core/im/im-server/share-messages";
import { onSendContentToChat } from "@/core/im/send-box-bridge";
import { enter, leave, list } from "@/core/im/testing/account";
import { fillSomeDialogs } from "@/core/im/testing/dialogs";
import { setLocalConfig } from "@/core/local-config";
import type { User } from "@/core/profile/user";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import platform from "@/platform";
import { setDebugLogLevel } from "@/utils/debug";
import { sendFilesToChat } from "./send-files-to-chat";

setDebugLogLevel(0);

/**
 * Upload limit of the test account in bytes. `LIMIT + 1` is the smallest size that exceeds it.
 */
const LIMIT = 1000;
/** Events in order. */
let log: string[];
/** The user's choice in the dialog before sending. */
let answer: "server" | "p2p" | "cancel";
/** Gids of chats whose messages the server refuses. */
let refused: string[];
/**
 * Includes messages that the server refused, because they are recorded before the refusal.
 */
let sent: Record<string, unknown>[];
let user: User;

const nameOf = (file: object): string => String(Reflect.get(file, "name"));

// Registered once for all tests. The callbacks read `log` and `answer` only when they are called,
// so they see the values that `beforeEach` has just assigned.
beforeAll(() => {
  fillSomeDialogs({
    createShareProgress: () => ({ view: "", setCurrent() {} }),
    sendFilesByRTC: (files) => log.push(`direct ${files.map(nameOf)}`),
    // The result only says whether to send at all. Direct sending is chosen through the setting,
    // so "p2p" and "server" both return true.
    showConfirmSendModeDialog: async (files, { isMe, useP2p }) => {
      log.push(`ask ${files.map(nameOf)}${isMe ? " me" : ""}${useP2p ? " p2p" : ""}`);
      if (answer === "p2p") setLocalConfig("sendCurrentFilesByP2p", true);
      return answer !== "cancel";
    },
  });
  registerCommand("showConfirmSendFilesDialog", (_, files) => {
    log.push(`large ${files.map(nameOf)}`);
    return true;
  });
  // Chat "h" has no send box here, so pictures sent to it would leave no "box" line.
  // `Object(content)` keeps `Reflect.get` from throwing if the content is a primitive or null.
  for (const gid of ["g", "1&2"]) {
    onSendContentToChat(gid, ({ content }) => log.push(`box ${nameOf(Object(content))}`));
  }
});
// The spies must be installed again for each test, because `afterEach` restores all mocks.
beforeEach(async () => {
  log = [];
  answer = "server";
  refused = [];
  sent = [];
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(socket, "isConnected", "get").mockReturnValue(true);
  vi.spyOn(socket, "sendAndListen").mockImplementation(async (value) => {
    const { method, params } = SocketMessage.create(value);
    // Other requests get an empty answer and aren't recorded, so `sent` holds nothing but chat
    // messages.
    if (method !== "messageSend") return undefined as never;
    const [messages = []] = (params ?? []) as Record<string, unknown>[][];
    sent.push(...messages);
    // The first message decides for the whole request: with `refused = ["h"]`, a request whose
    // first message has the cgid "h" fails.
    if (refused.includes(String(messages[0]?.cgid))) throw new Error("refused");
    return SocketMessage.create({ method }) as never;
  });
  user = await enter();
  user.uploadFileSize = LIMIT;
  list({ gid: "g" }, { gid: "h" }, { gid: "1&2", type: "one2one", members: [1, 2] });
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

/**
 * Each "x" takes one byte, so `size` is the file's exact size. The default of 10 is far below the
 * limit.
 */
const file = (name: string, size = 10, type = "application/pdf"): File =>
  new File(["x".repeat(size)], name, { type });
const photo = (name: string, size?: number): File => file(name, size, "image/png");

// Columns: title, chat, the user's answer, files, expected log. Names in one line are joined by a
// comma because an array is turned into a string, so a single question about two files reads "ask
// a,b".
test.each<[string, string, typeof answer, File[], string[]]>([
  [
    "pictures are added to the send box",
    "g",
    "server",
    [photo("a"), photo("b")],
    ["box a", "box b"],
  ],
  [
    "pictures above the size limit are left out",
    "g",
    "server",
    [photo("a"), photo("b", LIMIT + 1)],
    ["box a"],
  ],
  [
    "the user is asked about pictures in a format that can't be displayed",
    "g",
    "cancel",
    [file("a", 9, "image/heif")],
    ["ask a"],
  ],
  ["the user is asked about other files", "g", "cancel", [file("a"), photo("b")], ["ask a,b"]],
  ["empty files are never sent", "g", "server", [file("a", 0)], []],
])("sending files to a chat: %s", async (_, gid, given, files, expected) => {
  answer = given;
  await sendFilesToChat(files, gid);
  expect(log).toEqual(expected);
});

// The account changes while the question is open, and the answer is still yes. The new account
// gets the same limit, so the 10-byte file can't be held back by its size.
test("files that were dropped before a change of account aren't sent", async () => {
  const ask = vi.spyOn(dialogs, "showConfirmSendModeDialog").mockImplementation(async () => {
    (await enter()).uploadFileSize = LIMIT;
    return true;
  });
  const upload = vi.spyOn(platform.modules.net, "uploadFile").mockResolvedValue({ id: 7 });
  await sendFilesToChat([file("a")], "g");
  // Lets pending callbacks run first, so that an upload started without being awaited would still
  // be counted.
  await new Promise((done) => setTimeout(done));
  expect([ask, upload].map(({ mock }) => mock.calls.length)).toEqual([1, 0]);
});

// File "b" exceeds the limit but goes directly without a "large" line, since the user chose that
// way. For "c" the answer is "server", so the leftover setting must not count: the "large"
// question appears before the direct transfer. The empty "d" adds nothing.
test("files can be sent directly if the other member is online", async () => {
  answer = "p2p";
  await sendFilesToChat([file("a"), file("b", LIMIT + 1)], "1&2");
  answer = "server";
  // Left over from a dialog that was open when the program was closed.
  setLocalConfig("sendCurrentFilesByP2p", true);
  await sendFilesToChat([file("c", LIMIT + 1)], "1&2");
  await sendFilesToChat([file("d", 0)], "1&2");
  expect(log).toEqual(["ask a,b p2p", "direct a,b", "ask c p2p", "large c", "direct c"]);
});

/**
 * `fields` is spread last and replaces any default. The default `replyTo` of 3 lets tests notice a
 * reply that is wrongly forwarded.
 */
const message = (fields: object = {}): ChatMessage =>
  new ChatMessage({
    ...{ id: 5, index: 5, cgid: "g", user: 2, date: 1_700_000_000_000, contentType: "text" },
    ...{ content: "Read this", data: { replyTo: 3 } },
    ...fields,
  });

// Two contents for two chats make four messages. Those for "h" are in `sent` although they failed,
// yet both contents count as shared because "g" received them. With "h" alone, nothing is shared.
test("only messages that could be sent count as forwarded", async () => {
  refused = ["h"];
  const both = await shareToChats(["hello", message()], ["g", "h"], "chat.share.sending");
  expect(both.shared).toHaveLength(2);
  expect(both.chats.map(({ gid }) => gid)).toEqual(["g"]);
  expect(sent.map(({ cgid, content }) => `${cgid}: ${content}`)).toEqual([
    ...["g: hello", "g: Read this", "h: hello", "h: Read this"],
  ]);
  expect(both.failed.map(({ gid }) => gid)).toEqual(["h"]);
  expect((await shareToChats("hello", "h", "chat.share.sending")).shared).toEqual([]);
});

test("a forwarded message contains its source but not its reply; shared documents aren't forwarded", async () => {
  const editable = JSON.stringify({ name: "plan.docx", editable: true });
  const document = message({ id: 6, contentType: "file", content: editable });
  const original = message();
  // A pending reply in the target chat must neither get into the forwarded data nor be used up, so
  // it is still 4 afterwards.
  user.config.setChatReplyTo("h", 4);
  expect(await forwardMessage([original, document], "h")).toEqual([original]);
  expect(sent.map(({ data }) => JSON.parse(String(data)))).toEqual([
    { forwardFrom: { gid: original.gid, user: 2, date: 1_700_000_000_000 } },
  ]);
  expect(user.config.getChatReplyTo("h")).toBe(4);
  expect(await forwardMessage(document, "h")).toEqual([]);
  expect(sent).toHaveLength(1);
});

// The asterisks of the first title are escaped, as the title itself is set in bold. The task list
// becomes plain text with a line each for title, heading, task and address. The ordinary message
// at the end shows that mixed selections keep their order.
test("a forwarded notification becomes an ordinary message with its title, text and address", async () => {
  const notices = [
    {
      title: "#1 is *ready*",
      contentType: "text",
      content: "All **9** checks passed.",
      url: "https://a.b/1",
    },
    {
      ...{ title: "3 tasks", contentType: "kanvo-task-assigned", headTitle: "Shop" },
      content: JSON.stringify([{ id: 7, name: "Test it", cardURL: "https://a.b/7" }]),
    },
  ];
  const source = notices.map((fields, id) => createNotificationMessage({ id, ...fields }));
  await forwardMessage([...source, message()], "h");
  expect(sent.map(({ type, contentType, content }) => [type, contentType, content])).toEqual([
    [...["normal", "text"], "**#1 is \\*ready\\***\n\nAll **9** checks passed.\n\nhttps://a.b/1"],
    ["normal", "plain", "3 tasks\nShop\n7 Test it\nhttps://a.b/7"],
    ["normal", "text", "Read this"],
  ]);
});

// Of the three messages to "h", only the one from `sendTextMessage` may carry the reply.
test("messages that are sent automatically don't use up the user's pending reply", async () => {
  user.config.setChatReplyTo("h", 4);
  await shareToChats("hello", "h", "chat.share.sending");
  await sendBroadcastChatMessage("A file was saved", { gid: "h" });
  await sendTextMessage("Yes", { gid: "h" });
  const answers = sent.filter(({ data }) => String(data).includes("replyTo"));
  expect(answers.map(({ content }) => content)).toEqual(["Yes"]);
});

test("a message that is recalled while the user selects the chats isn't forwarded", async () => {
  const [original] = chatMessagesStore.store(message().plain()) ?? [];
  chatMessagesStore.store({ ...message().plain(), deleted: true });
  // If storing returned no message, the left side would be undefined and the comparison would
  // fail, so the test can't pass by accident.
  expect(original && (await forwardMessage(original, "h"))).toEqual([]);
  expect(sent).toEqual([]);
});
