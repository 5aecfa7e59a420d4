/*
 * Compares the store's ordering of 5,000 recent chats with sorting as many plain records by their
 * last message, and allows it 18 times as long. The chats are stored in memory only, half of them
 * groups and half one-to-one, under a user with the id 1.
 */
import "@/platform/testing/bridge";
import { test } from "vitest";
import { chatsStore } from "@/core/im/chats-store";
import { createUser, setCurrentUser } from "@/core/profile";
import { setDebugLogLevel } from "@/utils/debug";
import { compare } from "./ratio";

const CHATS = 5000;

/** The chat list sorts them after each batch of messages, while the user types. */
test("the order of 5,000 recent chats", async () => {
  setDebugLogLevel(0);
  const user = createUser({ server: "https://a.b", account: "recents" });
  setCurrentUser(user);
  user.id = 1;
  const chats = Array.from({ length: CHATS }, (_, at) => {
    const id = at + 2;
    const pair = { gid: `1&${id}`, type: "one2one", members: [1, id], name: `Person ${id}` };
    const group = { gid: `group ${id}`, type: "group", members: [1, 2], name: `Group ${id}` };
    // 7919 shares no factor with 5000, so the ids are a shuffled 0 to 4999 without ties: places 0,
    // 1 and 2 get 0, 2919 and 838.
    const lastMessageInfo = { id: (at * 7919) % CHATS, index: 1, date: 1_700_000_000 };
    return { id, ...(at % 2 ? pair : group), lastMessageInfo, lastReadMessageIndex: 1 };
  });
  chatsStore.store(chats, { putToDatabase: false });
  const repeat = (work: () => unknown) => () => {
    for (let count = 0; count < 20; count++) work();
  };
  await compare({
    name: "recent chats against sorting plain records",
    baseline: repeat(() =>
      [...chats].sort((a, b) => b.lastMessageInfo.id - a.lastMessageInfo.id || b.id - a.id),
    ),
    subject: repeat(() => chatsStore.getRecentChats({ maxRecentTime: 0 })),
    atMost: 18,
  });
});
