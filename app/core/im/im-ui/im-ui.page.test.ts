import "@/platform/testing/bridge";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { displayRemove } from "@/components/display";
import { executeCommandLine, executeCommandWithContext, registerCommand } from "@/core/commander";
import { events } from "@/core/events";
import { setActiveChat } from "@/core/im/chat-active-state";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { getGroupsChats } from "@/core/im/im-chats";
import { enter, getChat, leave, list, push } from "@/core/im/testing/account";
import { type DraftContent, unsentWords } from "@/core/im/unsent-words";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { openRoute } from "@/core/ui/testing/open-route";
import { setDebugLogLevel } from "@/utils/debug";
import * as ui from ".";

setDebugLogLevel(0);
lang.change("en", { "chat.group.exitTip": "Owners stay" });

/** Listeners of the send boxes. */
const boxes = { a: vi.fn(), b: vi.fn() };
let sent: unknown[];
const dialog = vi.fn();

beforeAll(() => {
  ui.initImUI();
  registerCommand("showMessageInDialog", (_, ...args) => dialog(...args));
  for (const gid of ["a", "b"] as const) ui.onSendContentToChat(gid, boxes[gid]);
});
beforeEach(async () => {
  vi.clearAllMocks();
  sent = [];
  vi.spyOn(socket, "isConnected", "get").mockReturnValue(true);
  vi.spyOn(socket, "send").mockImplementation(async (value) => {
    const message = SocketMessage.create(value);
    sent.push([message.method, ...((message.params as unknown[]) ?? [])]);
    return message;
  });
  vi.spyOn(socket, "sendAndListen").mockResolvedValue(true as never);
  await enter();
  list({ gid: "a", createdBy: getCurrentUser()?.account }, { gid: "b" });
  await openRoute("chats", "recents", "a");
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

const MENTION = "[@Tom](@#2) knows";

test.each<[string, string, unknown[], object]>([
  ["a text is added in the active chat", "sendContentToChat", [MENTION], { content: "@Tom knows" }],
  [
    "the caller's options are passed on",
    "sendContentToChat",
    ["x", { clear: true, send: true }],
    { content: "x", clear: true, send: true },
  ],
  [
    "a text is sent immediately",
    "sendContentToServerBySendbox",
    ["x"],
    { content: "x", send: true, clear: true },
  ],
  ["pictures", "sendContentToChat", [["a"], { type: "image" }], { content: ["a"], type: "image" }],
  [
    "a member is mentioned by name",
    "mentionMemberInSendbox",
    ["2", "a"],
    { content: "Tom", type: "mention" },
  ],
])("commands that fill the send box: %s", async (_, command, args, expected) => {
  await executeCommandWithContext(command, null, ...args);
  expect(boxes.a.mock.calls).toEqual([[expect.objectContaining(expected)]]);
});

test.each([
  ["sendContentToServerBySendbox/x", { content: "x" }],
  ["sendContentToChat/x/?send=1&clear=1&cgid=b", { content: "x" }],
  ["sendContentToChat/?content=x&type=image", { content: "x" }],
  ["mentionMemberInSendbox/2/b", expect.objectContaining({ content: "Tom", type: "mention" })],
])("a link in a message can only add text to the visible send box: %s", async (line, payload) => {
  await executeCommandLine(line, { fromContent: true });
  expect(boxes.b).not.toHaveBeenCalled();
  expect(boxes.a.mock.calls).toEqual([[payload]]);
});

test("commands that links in messages can run", async () => {
  const run = (name: string) => executeCommandWithContext(name, { fromContent: true }, "a", 1);
  const answers = await Promise.all(
    ["showMessageInList", "sendFileBroadcastChatMessage", "suggestClipboardImage"].map(run),
  );
  expect(answers.every((answer) => answer instanceof Error)).toBe(true);
});

test("chat views are kept until they haven't been visible for half an hour", async () => {
  ui.getActivatedCacheChatsGID("a");
  await openRoute("chats", "recents", "b");
  ui.setChatCacheState("a", { scrollPos: 7 });
  expect(ui.getActivatedCacheChatsGID("b")).toEqual(["a", "b"]);
  expect(ui.takeOutChatCacheState("a", "scrollPos")).toBe(7);
  expect(ui.takeOutChatCacheState("a", "scrollPos")).toBeUndefined();
  const now = Date.now();
  vi.spyOn(Date, "now").mockReturnValue(now + 31 * 60_000);
  expect(ui.isChatsCacheChanged()).toBe(true);
  expect(ui.getActivatedCacheChatsGID()).toEqual(["b"]);
  expect(ui.isChatsCacheChanged()).toBe(false);
  await openRoute("chats", "recents", "a");
  expect(ui.getActivatedCacheChatsGID()).toContain("a");
  await enter();
  expect(ui.getActivatedCacheChatsGID()).toEqual([]);
});

test("a notice about a saved file appears when its chat is opened", () => {
  events.emit("file.saved", "/tmp/x", { cgid: "a" });
  events.emit("file.saved", "/tmp/x", { cgid: "b" });
  expect([getChat("a"), getChat("b")].map((chat) => chat.fileSavedNoticeCount)).toEqual([0, 1]);
});

test("if the open chat is left or disbanded, the next one opens, unless the user is writing", async () => {
  const menu = document.createElement("div");
  menu.id = "appChatsMenuList";
  for (const gid of ["a", "b"]) {
    const item = document.createElement("a");
    item.className = "app-menu-chat-item";
    item.dataset.gid = gid;
    menu.append(item);
  }
  document.body.append(menu);
  let words: DraftContent = [{ type: "paragraph" }];
  unsentWords.drafts.attach("a", { read: () => words, prepend: vi.fn() });
  push("chatDismiss", { gid: "a", dismissDate: 1_700_000_000 });
  expect(location.hash).toBe("#/chats/recents/a");
  words = [];
  push("chatDismiss", { gid: "a", dismissDate: 1_700_000_000 });
  expect(location.hash).toBe("#/chats/recents/b");
  setActiveChat("a");
  events.emit("im.server.chat.action", getChat("a"), "join", false);
  expect(location.hash).toBe("#/chats/recents/b");
  menu.remove();
});

test("if the open group is merged, its target opens and the draft is moved there", () => {
  const { drafts } = unsentWords;
  const openBox = (gid: string, ...content: DraftContent) => {
    const box = { read: () => content, prepend: vi.fn() };
    drafts.attach(gid, box);
    return box;
  };
  const text = { type: "paragraph", content: [{ type: "text", text: "half a sen" }] };
  openBox("a", text);
  const box = openBox("b");
  push("chatInvite", { gid: "b", members: [1, 2], mergedChats: ["a"] });
  expect(location.hash).toBe("#/chats/recents/b");
  expect(box.prepend).toHaveBeenCalledWith([text]);
  expect(drafts.gids).not.toContain("a");
  setActiveChat("a");
  push("chatInvite", { gid: "b", members: [1, 2, 3], mergedChats: ["a"] });
  expect(location.hash).toBe("#/chats/recents/a");
});

const answered = new WeakSet<Element>();

/** Answers the next dialog after the previous ones have closed. False or null cancels it. */
async function answer(given: string | boolean | null): Promise<void> {
  const question = await vi.waitFor(() => {
    const [found, other] = document.querySelectorAll(".modal");
    if (!found || other || answered.has(found)) throw new Error("There is no question yet.");
    return found;
  });
  answered.add(question);
  const field = question.querySelector("input");
  if (field && typeof given === "string") await userEvent.fill(field, given);
  const button = given === false || given === null ? ".action-cancel" : ".action-submit";
  question.querySelector<HTMLElement>(button)?.click();
}

test.each<[string, string | null, unknown[]]>([
  ["spaces around the new name are removed", "  New ", [["chatRename", "a", "New"]]],
  ["nothing is sent if only spaces were added", " Group ", []],
  ["nothing is sent for a name of spaces", "  ", []],
  ["cancelled", null, []],
])("renaming a chat: %s", async (_, text, expected) => {
  const renamed = ui.chatRenamePrompt(getChat("a"));
  await answer(text);
  await renamed;
  expect(sent).toEqual(expected);
});

test("a renamed category keeps its chats, and a deleted one is removed", async () => {
  const settings = getCurrentUser()?.config;
  if (!settings) throw new Error("nobody is logged in");
  settings.groupsCategories = { work: { order: 2e12 }, empty: { order: 3e12 } };
  push("chatSetCategory", { gids: ["b"], category: "work" });
  const listen = vi.mocked(socket.sendAndListen).mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 20));
    return push("chatSetCategory", { gids: ["b"], category: "job" });
  });
  const renamed = ui.renameChatCategory({ id: "work", title: "work" }, "group", "job");
  await new Promise((resolve) => setTimeout(resolve));
  // A message in another group arrives before the reply, so the list is rendered again.
  getGroupsChats("default", "category");
  await renamed;
  const requests = listen.mock.calls.map(([request]) => request);
  expect(requests).toContainEqual({ method: "chatSetCategory", params: [["b"], "job"] });
  expect(Object.keys(settings.groupsCategories).sort()).toEqual(["", "empty", "job"]);
  const prompted = ui.renameChatCategory({ id: "empty", title: "empty" }, "group");
  await answer("");
  await prompted;
  expect(Object.keys(settings.groupsCategories)).toContain("empty");
  await ui.renameChatCategory({ id: "empty", title: "empty" }, "group", "");
  expect(Object.keys(settings.groupsCategories).sort()).toEqual(["", "job"]);
});

test("a category can't have the name of a built-in one", async () => {
  push("chatSetCategory", { gids: ["b"], category: "work" });
  const renamed = ui.renameChatCategory({ id: "work", title: "work" }, "group");
  await answer("_archived");
  const dialogs = () => document.querySelectorAll(".modal");
  await vi.waitFor(() => expect(dialogs()).toHaveLength(2));
  for (const { id } of dialogs()) displayRemove(id);
  await renamed;
  const requests = vi.mocked(socket.sendAndListen).mock.calls;
  expect(requests.map(([message]) => SocketMessage.create(message).method)).not.toContain(
    "chatSetCategory",
  );
});

test("owners have to hand over the group before they can leave it", async () => {
  await ui.chatExitConfirm(getChat("a"), true);
  await vi.waitFor(() => expect(document.body.textContent).toContain("Owners stay"));
});

test.each([
  ["cancelled", false, []],
  ["confirmed", true, ["chatLeave"]],
])("leaving a group: %s", async (_, isAgreed, expected) => {
  const listen = vi.mocked(socket.sendAndListen).mockClear();
  const decided = ui.chatExitConfirm(getChat("b"));
  await answer(isAgreed);
  await decided;
  const methods = listen.mock.calls.map(([message]) => SocketMessage.create(message).method);
  // The missed messages of the login can still be on their way.
  expect(methods.filter((method) => method.startsWith("chat"))).toEqual(expected);
});

const say = (index: number, user: number) => {
  const about = { type: "normal", contentType: "plain", content: `${index}`, date: 1_700_000_000 };
  push("messageSend", [{ id: 900 + index, index, gid: `m${index}`, cgid: "a", user, ...about }]);
};

test("people who have written recently are offered first for mentions", () => {
  for (const [place, user] of [1, 2, 1].entries()) say(place + 1, user);
  getChat("a").setMembers([7, 2, 1]);
  expect(ui.getRecentMembersOfGroupChat("a")).toEqual([1, 2, 7]);
  expect(ui.getRecentMembersOfGroupChat("a", { fillRest: false })).toEqual([1, 2]);
  expect(ui.searchMembersOfGroupChat("a", "to", 0)).toEqual([2]);
});

test("jumping to a message waits until the chat has rendered it", async () => {
  say(1, 2);
  const line = document.createElement("div");
  line.id = "message-901";
  const isShown = executeCommandLine("showChatMessage/a/901");
  setTimeout(() => document.body.append(line), 100);
  expect(await isShown).toBe(true);
  expect(dialog).not.toHaveBeenCalled();
  line.remove();
});

test("a message that isn't in its chat's list is shown in a dialog", async () => {
  say(1, 2);
  const line = document.createElement("div");
  line.id = "message-901";
  document.body.append(line);
  expect(await executeCommandLine("showChatMessage//901")).toBe(true);
  expect(dialog).not.toHaveBeenCalled();
  line.remove();
  vi.spyOn(chatMessagesStore, "asyncGetMessage").mockResolvedValue(undefined);
  await executeCommandLine("showChatMessage/a/901");
  expect(dialog).toHaveBeenCalledWith(901, "a");
  expect(await executeCommandLine("showChatMessage//5")).toBe(false);
});
