/*
 * Checks which requests the chat operations send, and for whom, with a mocked socket in place of
 * the server. Before each test a user is logged in, three chats are listed and both ways of
 * sending are replaced by a recorder that adds method and parameters to the shared list `sent`.
 * Permission checks and simple requests are rows of one table with a common test body. The tests
 * after it cover replies, older servers, new chats and events, and adjust mocks or features before
 * they call the operation.
 */
import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { events } from "@/core/events";
import type { Chat } from "@/core/im/chat";
import { ChatMessage, DELETE_MESSAGE_TIME } from "@/core/im/chat-message";
import { chatsStore } from "@/core/im/chats-store";
import { enter, getChat, leave, list, ME, push } from "@/core/im/testing/account";
import { getCurrentUser } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { setDebugLogLevel } from "@/utils/debug";
import * as operations from "./chat-operations";
import { onChatActionChanged } from "./events";

setDebugLogLevel(0);

/** Sent requests, with method and parameters. */
let sent: unknown[];

beforeEach(async () => {
  // The table's row for group settings expects chatSetConfig, so the account starts with that
  // feature. The test for older servers switches it off again.
  await enter(["chatSetConfig"]);
  sent = [];
  vi.spyOn(socket, "isConnected", "get").mockReturnValue(true);
  // Flattens a request into one list: muting "mine" is recorded as ["chatMute", true, "mine"]. A
  // request without parameters leaves just its method.
  const take = (value: Parameters<typeof socket.send>[0]): SocketMessage => {
    const message = SocketMessage.create(value);
    sent.push([message.method, ...((message.params as unknown[]) ?? [])]);
    return message;
  };
  vi.spyOn(socket, "send").mockImplementation(async (value) => take(value));
  vi.spyOn(socket, "sendAndListen").mockImplementation(async (value) => {
    const { method, params } = take(value);
    // The second parameter of chatCreate, the name, is skipped. A new chat is answered by pushing
    // it with id 99, so the operation gets a chat back. Other requests get true, which is enough
    // for operations that test whether the reply is truthy.
    const [gid, , type, members] = (params as unknown[]) ?? [];
    const isNew = method === "chatCreate";
    return (isNew ? push(method, { gid, id: 99, type, members }) : true) as never;
  });
  // Being the creator makes the user the owner of "mine", while "theirs" belongs to somebody else.
  // The permission rows rely on this difference.
  const mine = { createdBy: getCurrentUser()?.account };
  list(
    { gid: "mine", ...mine },
    { gid: "theirs", createdBy: "tom", star: true },
    { gid: "1&2", type: "one2one" },
  );
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

type Operation = (chat: Chat) => unknown;

/**
 * `age` is in milliseconds. The date is computed when the row runs, not when the table is built,
 * so slow earlier tests can't push a message over the limit. The rows stay 1000 ms on either side
 * of it.
 */
const recall =
  (age: number): Operation =>
  (chat) => {
    const about = { id: 5, user: ME, cgid: chat.gid, date: Date.now() - age };
    return operations.deleteChatMessage(new ChatMessage(about), chat);
  };

const {
  addAdmins,
  batchKickMemberFromChat,
  changeOwnership,
  dismissChat,
  exitChat,
  inviteMembersToChat,
  kickOfMemberFromChat,
  mergeChat,
  pinMessage,
  renameChat,
  setChatCategory,
  setChatGroupSettings,
  toggleChatArchive,
  toggleChatStar,
  toggleMuteChat,
} = operations;

/**
 * `adminInvite` is true on purpose: for a public group it has to arrive as false. The set has to
 * arrive as "3,5".
 */
const GROUP_SETTINGS = { public: true, adminInvite: true, committers: new Set([3, 5]) };

// A row holds the title, the gid of the chat, the operation and the expected request. An empty
// list means that nothing may be sent.
test.each<[string, string, Operation, unknown[]]>([
  [
    "muting sends the flag before the chat's id",
    "mine",
    (chat) => toggleMuteChat(chat),
    ["chatMute", true, "mine"],
  ],
  [
    "a starred chat is unstarred",
    "theirs",
    (chat) => toggleChatStar(chat),
    ["chatStar", false, "theirs"],
  ],
  [
    "a flag is sent as a boolean",
    "theirs",
    (chat) => toggleChatStar(chat, 1),
    ["chatStar", true, "theirs"],
  ],
  [
    "an owner can invite members",
    "mine",
    (chat) => inviteMembersToChat(chat, [4]),
    ["chatInvite", "mine", [4]],
  ],
  ["only owners can add admins", "theirs", (chat) => addAdmins(chat, 2), []],
  [
    "admins are sent as a list",
    "mine",
    (chat) => addAdmins(chat, 2),
    ["chatAddAdmins", "mine", [2], ME],
  ],
  ["members can't remove themselves", "mine", (chat) => batchKickMemberFromChat(chat, [2, ME]), []],
  ["only owners can remove members", "theirs", (chat) => kickOfMemberFromChat(chat, { id: 2 }), []],
  ["members can't rename a group", "theirs", (chat) => renameChat(chat, "New"), []],
  ["owners can", "mine", (chat) => renameChat(chat, "New"), ["chatRename", "mine", "New"]],
  ["only owners can transfer a group", "theirs", (chat) => changeOwnership(chat, 2), []],
  ["to merge", "theirs", (chat) => mergeChat(chat, { gid: "mine" }), []],
  ["only owners can disband a group", "theirs", (chat) => dismissChat(chat), []],
  ["a chat of two members can't be left", "1&2", (chat) => exitChat(chat), []],
  [
    "both members of a chat of two can pin messages",
    "1&2",
    (chat) => pinMessage(chat, 5),
    ["chatPinMessages", "1&2", [5], ME],
  ],
  ["ordinary members of a group can't pin messages", "theirs", (chat) => pinMessage(chat, 5), []],
  [
    "users can recall their own messages",
    "theirs",
    recall(DELETE_MESSAGE_TIME - 1000),
    ["messageRetract"],
  ],
  ["users can't recall old messages", "theirs", recall(DELETE_MESSAGE_TIME + 1000), []],
  [
    "admins can also recall old messages",
    "mine",
    recall(DELETE_MESSAGE_TIME + 1000),
    ["messageRetract"],
  ],
  [
    "all members can invite others to a public group",
    "mine",
    (chat) => setChatGroupSettings(chat, GROUP_SETTINGS),
    ["chatSetConfig", "mine", { public: true, adminInvite: false, committers: "3,5" }],
  ],
  [
    "several chats are moved to a category with one request",
    "mine",
    (chat) => setChatCategory([chat, getChat("theirs")], "work"),
    ["chatSetCategory", ["mine", "theirs"], "work"],
  ],
])("requests: %s", async (_, gid, run, expected) => {
  // Forbidden operations either return undefined or reject. Wrapping the result and swallowing the
  // rejection lets one body handle both, and `sent` decides the outcome.
  await Promise.resolve(run(getChat(gid))).catch(() => {});
  // Needs its own branch, because arrayContaining([]) would match any request. In the other branch
  // rows may leave out parameters, as those for messageRetract do.
  if (expected.length === 0) expect(sent).toEqual([]);
  else expect(sent).toEqual([expect.arrayContaining(expected)]);
});

test("older servers can also refuse the settings of a group", async () => {
  getCurrentUser()?.setVersionSupport({ chatSetConfig: false });
  // This replaces the recording mock, so the refused chatSetCommitters isn't in `sent` and is
  // looked up in the calls of the mock instead.
  vi.mocked(socket.sendAndListen).mockRejectedValue(new Error("refused"));
  await expect(setChatGroupSettings(getChat("mine"), GROUP_SETTINGS)).rejects.toThrow("refused");
  expect(sent).toEqual([["chatSetVisibility", "mine", true]]);
  expect(socket.sendAndListen).toHaveBeenCalledWith(
    { method: "chatSetCommitters", params: ["mine", "3,5"] },
    false,
    expect.anything(),
  );
});

// "1&7" isn't among the listed chats, so chatCreate has to come before chatArchive.
test("a chat that only exists locally is created on the server before it is changed", async () => {
  const chat = chatsStore.getChat("1&7");
  if (chat) await toggleChatArchive(chat);
  expect(sent).toEqual([
    expect.arrayContaining(["chatCreate", "1&7"]),
    ["chatArchive", true, "1&7"],
  ]);
});

test("selecting people opens the existing chat, or creates a one-to-one chat or group", async () => {
  expect(await operations.createChatWithMembers({ id: 2 })).toBe(getChat("1&2"));
  expect(sent).toEqual([]);
  expect((await operations.createChatWithMembers([10])).gid).toBe("1&10");
  const group = await inviteMembersToChat(getChat("1&2"), [3], { name: "Three" });
  expect(group).toMatchObject({ isGroup: true, members: new Set([3, ME, 2]) });
  expect(getChat("1&2").members.size).toBe(2);
});

test("a group created by a colleague at the same time isn't mistaken for the user's new one", async () => {
  // Brings back the real waiting for a reply, while `send` stays mocked and still records the
  // request.
  vi.mocked(socket.sendAndListen).mockRestore();
  const tell = (gid: unknown): void => {
    const data = { gid, id: 50, type: "group", members: [ME, 2, 3] };
    const message = SocketMessage.receive({ method: "chatCreate", data });
    if (message) events.emit("app_socket.message", message, push("chatCreate", data), undefined);
  };
  // Not awaited yet, since the reply is delivered below. The request is already in `sent` when the
  // call returns, which makes the new gid available.
  const group = operations.createChatWithMembers([2, 3]);
  const [[, gid]] = sent as [[string, string]];
  // Has the same members and id as the awaited group and differs just in its gid, so the operation
  // has to match replies by gid.
  tell("a colleague's");
  tell(gid);
  expect((await group).gid).toBe(gid);
});

test("leaving a large group works, although the reply doesn't contain its members", async () => {
  // The reply holds no members, so joinOrExitChat itself has to remove the chat from the store.
  vi.mocked(socket.sendAndListen).mockImplementation(
    async () => push("chatLeave", { gid: "theirs" }) as never,
  );
  const chat = getChat("theirs");
  await exitChat(chat);
  expect(chat.isDeleted).toBe(true);
});

test("views are notified when the user joins or leaves a chat", async () => {
  const heard: unknown[] = [];
  // Leaving is reported as the action "join" with the value false, so listeners must look at the
  // value too.
  onChatActionChanged((chat, action, value) => heard.push([chat.gid, action, value]));
  await operations.joinOrExitChat(getChat("theirs"));
  await exitChat(getChat("theirs"));
  expect(heard).toEqual([
    ["theirs", "join", true],
    ["theirs", "join", false],
  ]);
});
