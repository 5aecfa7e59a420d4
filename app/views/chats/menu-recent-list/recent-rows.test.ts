import { expect, test } from "vitest";
import { chooseRecentRows } from "./recent-rows";

const chats = Array.from({ length: 5000 }, (_, place) => `chat ${place}`);

const choose = (activeChatId: string | null, count: number, unread: readonly string[] = []) =>
  chooseRecentRows(chats, {
    activeChatId,
    count,
    isUnread: (gid) => unread.includes(gid),
    addsActive: activeChatId !== "everybody",
  });

test("contains the first rows, the open chat with those around it, and chats that need attention", () => {
  expect(choose(null, 10)).toEqual(chats.slice(0, 10));
  expect(choose("chat 30", 10)).toEqual(chats.slice(0, 41));
  expect(choose("chat 2", 10, ["chat 50"])).toEqual([...chats.slice(0, 13), "chat 50"]);
  expect(choose(null, 10, chats)).toHaveLength(40);
  expect(choose("chat 4000", 10)).toEqual([...chats.slice(0, 10), ...chats.slice(4000, 4011)]);
});

test("an open chat that isn't recent comes first, except for the one with all colleagues", () => {
  expect(choose("old", 10)).toEqual(["old", ...chats.slice(0, 10)]);
  expect(choose("everybody", 10)).toEqual(chats.slice(0, 10));
});
