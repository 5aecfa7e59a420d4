import "@/platform/testing/bridge";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { sortChats } from "@/core/im/chat-helper";
import { ChatMessage } from "@/core/im/chat-message";
import { createUser, setCurrentUser } from "@/core/profile";
import { Member } from "@/core/profile/member";
import { Chat, type LatestMessagesOptions } from ".";
import { closeGaps } from "./index-list";

vi.stubGlobal("localStorage", { getItem: () => null, setItem: () => {}, removeItem: () => {} });

const ME = 1;
const owner = { id: ME, account: "me", isSuperAdmin: false };
const admin = { id: 2, account: "admin", isSuperAdmin: false };
const speaker = { id: 3, account: "speaker", isSuperAdmin: false };
const silent = { id: 4, account: "silent", isSuperAdmin: false };

beforeEach(() => {
  const user = createUser({ server: "https://a.b", account: "me" });
  setCurrentUser(user);
  user.id = ME;
});

const group = (fields = {}): Chat =>
  new Chat({
    ...{ gid: "g", id: 7, type: "group", createdBy: "me", members: [1, 2, 3, 4], admins: [2] },
    ...fields,
  });

test.each([
  ["numbers", [1, 2]],
  ["texts", ["1", "2"]],
  ["one text", "1,2"],
  ["a set", new Set(["1", 2])],
])("members, admins and pinned messages are integers when they come as %s", (_, ids) => {
  const chat = group({ members: ids, admins: ids, pinnedMessages: ids });
  expect([chat.isMember(2), chat.isAdmin(admin), chat.isPinnedMessage(2)]).toEqual([
    true,
    true,
    true,
  ]);
});

test("names can't freeze the window or turn around the text after them", () => {
  const name = `A\u202e\u2067${"\u00ad".repeat(100_000)}`;
  const names = [group({ name }).name, new Member({ id: 7, realname: name }).realname];
  for (const shown of names) expect(shown).toBe(`A${"\u00ad".repeat(999)}`);
});

test("an empty text doesn't count as a merged chat", () => {
  expect(group({ mergedChats: "" }).mergedChats).toEqual([]);
});

test("the gid of a one-to-one chat can be created from its members, and the other way round", () => {
  expect(new Chat({ members: [9, 10] }).gid).toBe("10&9");
  expect([...new Chat({ gid: "7&7", type: "one2one" }).members]).toEqual([7]);
  expect(new Chat({ gid: "7&7", type: "one2one" }).isPrivate).toBe(true);
  expect(() => new Chat({ type: "one2one" })).toThrow("One2One chat gid error.");
});

describe("rights", () => {
  const people = { owner, admin, speaker, silent };
  type Name = keyof typeof people;
  const who = (may: (person: (typeof people)[Name]) => boolean) =>
    (Object.keys(people) as Name[]).filter((name) => may(people[name]));

  test.each<[string, object, (chat: Chat) => readonly Name[], readonly Name[]]>([
    ["rename", {}, (c) => who((p) => c.canRename(p)), ["owner", "admin"]],
    [
      "rename a chat of two members",
      { type: "one2one", gid: "1&2" },
      (c) => who((p) => c.canRename(p)),
      [],
    ],
    ["invite", {}, (c) => who((p) => c.canInvite(p)), ["owner", "admin", "speaker", "silent"]],
    [
      "invite, if only admins may",
      { adminInvite: true },
      (c) => who((p) => c.canInvite(p)),
      ["owner", "admin"],
    ],
    [
      "invite, if only some members may speak",
      { committers: "3" },
      (c) => who((p) => c.canInvite(p)),
      ["owner", "admin", "speaker"],
    ],
    ["invite to a dismissed group", { dismissDate: 5 }, (c) => who((p) => c.canInvite(p)), []],
    ["remove others", {}, (c) => who((p) => c.canKickOff(p, silent)), ["owner"]],
    ["remove oneself", {}, (c) => who((p) => c.canKickOff(p, p)), []],
    ["archive", {}, (c) => who((p) => c.canArchive(p)), ["owner"]],
    ["merge a merged group", { mergedDate: 5 }, (c) => who((p) => c.canMerge(p)), []],
    [
      "disband an archived group",
      { archiveDate: 5 },
      (c) => who((p) => c.canDismiss(p)),
      ["owner"],
    ],
    [
      "choose admins of the chat with all members",
      { type: "system" },
      (c) => who((p) => c.canSetAdmins(p)),
      ["owner"],
    ],
    [
      "disband a group that has a new owner",
      { ownedBy: "admin" },
      (c) => who((p) => c.canDismiss(p)),
      ["admin"],
    ],
    ["speak, listed", { committers: "3,x" }, (c) => who((p) => !c.isReadonly(p)), ["speaker"]],
    [
      "speak, if only admins may",
      { committers: "$ADMINS" },
      (c) => who((p) => !c.isReadonly(p)),
      ["owner", "admin"],
    ],
    ["speak in an archived group", { archiveDate: 5 }, (c) => who((p) => !c.isReadonly(p)), []],
  ])("%s", (_, fields, read, expected) => {
    expect(read(group(fields))).toEqual(expected);
  });

  test("if the last allowed speaker leaves, everybody can speak", () => {
    const chat = group({ committers: "3" });
    expect(chat.removeFromWhitelist(3)).toBe(true);
    expect(chat.committersType).toBe("all");
  });
});

test.each([
  ["a gap is filled, and some messages before it are included", [1, 2, 3, 7, 8, 9, 10], 10, 1, 10],
  ["messages far before a gap are left out", [40, 41, 60, 61, 62], 62, 40, 62],
  ["the list is extended up to the newest message", [30, 31, 32], 90, 70, 90],
  ["a list without gaps stays the same", [5, 6, 7], 7, 5, 7],
])("the list of message indexes: %s", (_, list, last, from, to) => {
  const closed = closeGaps(list, last);
  expect([closed[0], closed.at(-1), closed.length]).toEqual([from, to, to - from + 1]);
});

test("notifications keep their positions between two messages", () => {
  const list = [40, 41.000_000_1, 60];
  expect(closeGaps(list, 60)).toBe(list);
});

interface Told {
  index: number;
  user?: number;
  deleted?: boolean;
  content?: string;
  data?: object;
}

const message = ({ index, ...fields }: Told): ChatMessage =>
  new ChatMessage({ id: 1000 + index, index, gid: `m${index}`, cgid: "g", user: 2, ...fields });

describe("new messages", () => {
  const read = (index: number, last: number, fields = {}): Chat =>
    group({
      lastReadMessageIndex: index,
      lastMessageInfo: message({ index: last }).plain(),
      ...fields,
    });

  test.each<[string, object, Told[], LatestMessagesOptions, unknown]>([
    ["news", {}, [{ index: 6 }, { index: 7 }], {}, { read: 5, unread: 2, told: 2, last: 7 }],
    ["one's own", {}, [{ index: 6, user: ME }], {}, { read: 6, unread: 0, told: 0, last: 6 }],
    [
      "new messages in a muted chat",
      { mute: true },
      [{ index: 6 }],
      {},
      { read: 5, unread: 1, told: 0, last: 6 },
    ],
    [
      "new messages in the chat that the user is looking at",
      {},
      [{ index: 6 }],
      { isFocusedActiveChat: true },
      { read: 6, unread: 0, told: 0, last: 6 },
    ],
    [
      "a recalled message and one that mentions somebody else",
      {},
      [
        { index: 6 },
        { index: 7, deleted: true },
        { index: 8, data: { reminders: [3] } },
        { index: 9 },
      ],
      {},
      { read: 5, unread: 2, told: 3, last: 9 },
    ],
    [
      "old messages that were loaded again",
      {},
      [{ index: 2 }],
      { isNews: () => false },
      { read: 5, unread: 0, told: 0, last: 5 },
    ],
  ])("%s", (_, fields, news, options, expected) => {
    const chat = read(5, 5, fields);
    const update = chat.setLatestMessages(news.map(message), { currentUserID: ME, ...options });
    expect({
      read: chat.lastReadMessageIndex,
      unread: chat.unreadMessagesCount,
      told: update.newMessages.length,
      last: chat.lastMessageIndex,
    }).toEqual(expected);
    expect(chat.unreadMessageIndexes.size).toBe(chat.unreadMessagesCount);
    expect(chat.latestMessageIndexes.at(-1)).toBe(chat.lastMessageIndex);
  });

  test("the server's copy replaces the unsent message", () => {
    const chat = read(5, 5);
    const unsent = new ChatMessage({ cgid: "g", user: ME, content: "x" });
    expect(chat.setLatestMessages([unsent]).localMessages).toEqual({ [unsent.gid]: unsent.id });
    expect(chat.localMessagesList).toEqual([unsent.id]);
    const copy = new ChatMessage({ ...unsent.plainServer(), id: 1006, index: 6 });
    chat.setLatestMessages([copy], { currentUserID: ME });
    expect([chat.localMessagesList, chat.latestMessageIndexes]).toEqual([[], [5, 6]]);
  });

  test("editing the newest message changes the chat's preview, editing an older one doesn't", () => {
    const chat = read(5, 5);
    chat.setLatestMessages([message({ index: 5, content: "new" })]);
    expect(chat.lastMessageInfo?.content).toBe("new");
    chat.setLatestMessages([message({ index: 4, content: "old" })]);
    expect(chat.lastMessageInfo?.content).toBe("new");
    expect(chat.latestMessageIndexes).toEqual([5]);
  });

  test("a hundred thousand unread messages are stored as a range, not as a list", () => {
    const chat = read(0, 100_000);
    expect([chat.unreadMessagesCount, chat.newestUnreadMessageIndex]).toEqual([100_000, 100_000]);
    expect([chat.isUnreadMessage(1), chat.isUnreadMessage(100_001)]).toEqual([true, false]);
  });
});

test.each([
  ["seconds", 1_700_000_000],
  ["a text", "2023-11-14T22:13:20Z"],
])("the date of the newest message can be %s", (_, date) => {
  const { lastMessageInfo, lastActiveTime } = group({ lastMessageInfo: { id: 1, index: 1, date } });
  expect([lastMessageInfo?.date, lastActiveTime]).toEqual([1_700_000_000_000, 1_700_000_000_000]);
});

test("announcements expire according to the server's time", () => {
  const user = createUser({ server: "https://a.b", account: "me" });
  setCurrentUser(user);
  user.serverTimeOffset = 3_600_000;
  const chat = group();
  const soon = Date.now() + 1_800_000;
  expect(chat.addBulletins({ id: 1, expiration: soon, type: "notice" })).toBe(0);
  expect(chat.addBulletins({ id: 2, expiration: soon + 3_600_000, type: "notice" })).toBe(1);
  expect(chat.lastBulletinInfo?.id).toBe(2);
});

test.each([
  ["default", ["system", "star", "unread", "new", "old", "left"]],
  ["recentFirst", ["system", "star", "draft", "older draft", "new", "unread", "old", "left"]],
  ["mute", undefined],
])("chats in the order %s", (rule, expected) => {
  const make = (gid: string, id: number, fields = {}): Chat =>
    group({
      gid,
      name: gid,
      lastMessageInfo: { id, index: 9 },
      lastReadMessageIndex: 9,
      ...fields,
    });
  const chats = [
    make("left", 90, { deleted: true }),
    make("old", 10),
    make("new", 50),
    make("unread", 20, { lastReadMessageIndex: 3 }),
    make("star", 5, { star: true }),
    make("system", 1, { type: "system" }),
  ];
  if (rule === "recentFirst") {
    const older = make("older draft", 60, { lastAccessTime: Date.now() });
    chats.push(Object.assign(older, { draft: "…", draftTime: 1 }));
    chats.push(Object.assign(make("draft", 2), { draft: "…", draftTime: 2 }));
  }
  const names = sortChats([...chats], rule).map(({ gid }) => gid);
  if (expected) expect(names).toEqual(expected);
  else expect(names).toEqual(chats.map(({ gid }) => gid));
});
