/*
 * Draws the whole menu list in a browser with 30 chats of a test account and checks what depends
 * on real layout, focus and store events: scrolling to the open chat, which chats get a row, the
 * change of users, errors in summaries and preloading. Every test starts with a fresh login and
 * the same chats. Changes then arrive as pushed messages or new lists, and most results are
 * awaited, because the list updates after the store does.
 */
import "@/platform/testing/bridge";
import "@/style/index.css";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import * as texts from "@/core/im/chat-message-helper";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { chatsStore } from "@/core/im/chats-store";
import { getGroupsChats } from "@/core/im/im-chats";
import { enter, getChat, leave, list, push } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { socket } from "@/core/server/app-socket";
import { openRoute } from "@/core/ui/testing/open-route";
import { setDebugLogLevel } from "@/utils/debug";
import { scrollIntoView } from "@/utils/html-helper";
import MenuList from ".";

// Spying keeps the real functions, so summaries are normal unless a test replaces them.
vi.mock("@/core/im/chat-message-helper", { spy: true });
setDebugLogLevel(0);

const CHATS = 30;
const LOAD = "messageGetListByIndexes";

/**
 * The number is used as id and index and also sets the date, so a higher one means a newer
 * message.
 */
const said = (cgid: string, id: number) => ({
  ...{ id, index: id, gid: `m${id}`, cgid, user: 2, date: 1_700_000_000_000 + id },
  ...{ type: "normal", contentType: "plain", content: "text" },
});

function listAll(): void {
  const chats = Array.from({ length: CHATS }, (_, place) => `chat ${place}`);
  // "chat 0" gets message 100 and "chat 29" gets 71, so the chats are listed in the order of their
  // numbers, and message 101 is newer than all of them.
  list(...chats.map((gid, place) => ({ gid, lastMessageInfo: said(gid, 100 - place) })));
}

beforeEach(async () => {
  await initLang();
  await enter();
  listAll();
});
afterEach(async () => {
  // Otherwise, the summary that throws would also affect later tests.
  vi.resetAllMocks();
  await leave();
});

const rows = () => [...stage.querySelectorAll<HTMLElement>(".app-menu-chat-item")];
const isInView = (row: Element | null | undefined): boolean => {
  // A missing row gets -1 as its top, which counts as out of view while the stage starts at 0 or
  // lower.
  const { top, bottom } = row?.getBoundingClientRect() ?? new DOMRect(0, -1);
  const frame = stage.getBoundingClientRect();
  return top >= frame.top && bottom <= frame.bottom;
};

test("the row of the open chat is scrolled into view, also when a message moves it to the top", async () => {
  const gid = "chat 15";
  await openRoute(`#/chats/recents/${gid}`);
  draw(
    <div className="dock column">
      <MenuList className="-flex-auto" activeChatId={gid} />
    </div>,
  );
  // Searches again on each call, because the row moves and may be replaced.
  const find = () => rows().find(({ dataset }) => dataset.gid === gid);
  await vi.waitFor(() => expect(isInView(find())).toBe(true));
  // Shows that the list did scroll, and that not all rows fit.
  expect(isInView(rows()[0])).toBe(false);

  push("messageSend", [said(gid, 101)]);
  await vi.waitFor(() => expect(rows()[0]?.dataset.gid).toBe(gid));
  await vi.waitFor(() => expect(isInView(find())).toBe(true));

  // Not while somebody looks for another chat with the arrow keys.
  find()?.focus();
  // Moves the focus to another row, far from that of the open chat.
  await userEvent.keyboard("{End}");
  expect(document.activeElement).not.toBe(find());
  await vi.waitFor(() => expect(isInView(document.activeElement)).toBe(true));
  const hear = async (index: number, content: string) => {
    push("messageSend", [{ ...said(gid, index), content }]);
    await vi.waitFor(() => expect(find()?.textContent).toContain(content));
    // There is no event for a scroll that doesn't happen, so give an unwanted one 20 frames to
    // show up.
    for (let frame = 0; frame < 20; frame++) await new Promise(requestAnimationFrame);
  };
  await hear(102, "news");
  const last = document.activeElement as HTMLElement;
  expect(isInView(last)).toBe(true);

  // Nor with the wheel.
  last.blur();
  // Without the focus on a row, only the pointer on the list and the open chat's row being out of
  // view prevent the scrolling.
  await userEvent.hover(last);
  await hear(103, "more");
  expect(isInView(last)).toBe(true);
});

test("a chat opened from the search results is scrolled to the top of the list", async () => {
  // With a limited height, enough rows remain below "chat 12" for it to reach the top.
  stage.style.height = "600px";
  // Mark all chats as read, because unread chats always have a row.
  for (const chat of chatsStore.all) chat.muteUnreadMessages();
  const gid = "chat 12";
  await openRoute(`#/chats/recents/${gid}?autoScrollBehavior=always,start`);
  draw(
    <div className="dock column">
      <MenuList className="-flex-auto" activeChatId={gid} />
    </div>,
  );
  const topOf = (element: Element | null) => element?.getBoundingClientRect().top;
  await vi.waitFor(() =>
    expect(topOf(stage.querySelector(`[data-gid="${gid}"]`))).toBe(topOf(stage)),
  );
});

test("a group opened from the search results is scrolled into view", async () => {
  getGroupsChats("default", "category");
  // Waits for the store's next notification, so that the list isn't drawn before it.
  await new Promise((resolve) => chatsStore.subscribeAny(resolve));
  const gid = "chat 15";
  await openRoute(`#/chats/groups/${gid}?autoScrollBehavior=always,start`);
  draw(<MenuList className="dock" filter="groups" activeChatId={gid} />);
  await vi.waitFor(() => expect(isInView(stage.querySelector(`[data-gid="${gid}"]`))).toBe(true));
});

test("switching to another list scrolls to its top", async () => {
  draw(<MenuList className="dock" />);
  // Leaves the top first. Otherwise, the check after switching would prove nothing.
  scrollIntoView(rows().at(-1));
  await vi.waitFor(() => expect(isInView(rows()[0])).toBe(false));
  draw(<MenuList className="dock" filter="groups" />);
  // The container's key changes from "recents" to "groups", so React creates a new one, which
  // starts at the top.
  await vi.waitFor(() => expect(isInView(stage.querySelector(".heading"))).toBe(true));
});

test.each(["recents", "private", "groups"])(
  "the next user never sees the previous user's chats and avatars: %s",
  async (filter) => {
    // Both users get chats with the same gids. With equal keys, React could keep the old rows.
    const listBoth = () =>
      list({ gid: "1&2", type: "one2one", star: true }, { gid: "g", star: true });
    listBoth();
    draw(<MenuList className="dock" filter={filter} />);
    await vi.waitFor(() => expect(rows()).not.toHaveLength(0));
    // Keeps the elements themselves, because the rows of the next user have the same gids.
    const before = rows();
    await enter();
    listBoth();
    await vi.waitFor(() => expect(before.some(({ isConnected }) => isConnected)).toBe(false));
  },
);

test("a colleague without any messages is listed while the chat is open", async () => {
  const gid = "1&2";
  await openRoute(`#/chats/recents/${gid}`);
  draw(<MenuList className="dock" activeChatId={gid} />);
  // The open chat isn't in the store yet, so the newest one is still first.
  expect(rows()[0]?.dataset.gid).toBe("chat 0");
  // Creates the chat, as the chat view does.
  chatsStore.getChat(gid);
  await vi.waitFor(() => expect(rows()[0]?.dataset.gid).toBe(gid));
});

test("people who were only looked up aren't listed among the private chats", async () => {
  list({ gid: "1&2", type: "one2one" });
  for (const gid of ["1&1", "1&3", "1&4", "1&5"]) chatsStore.getChat(gid);
  getChat("1&4").draft = "text";
  const shown = () => rows().map(({ dataset }) => dataset.gid);
  draw(<MenuList className="dock" filter="private" activeChatId="1&5" />);
  // Only "1&3" is missing: "1&4" has a draft and "1&5" is open. Sorted, because the order of the
  // rows isn't tested here.
  await vi.waitFor(() => expect(shown().toSorted()).toEqual(["1&1", "1&2", "1&4", "1&5"]));
});

test("an error in a message's summary only affects the line of its chat, until the next message", async () => {
  // Keeps the expected error out of the test's output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.mocked(texts.getChatMessageSummaryText).mockImplementation(({ id }) => {
    // Message 100 is the last one of "chat 0", which has the first row.
    if (id === 100) throw new Error("crafted");
    return "text";
  });
  draw(<MenuList className="dock" />);
  expect(rows().length).toBeGreaterThan(1);
  expect(rows()[0]?.textContent).not.toContain("text");
  expect(rows()[1]?.textContent).toContain("text");
  // Message 101 becomes the last one, and its summary doesn't throw.
  push("messageSend", [said("chat 0", 101)]);
  await vi.waitFor(() => expect(rows()[0]?.textContent).toContain("text"));
});

test("the newest messages of recent chats are preloaded, but not again after each reconnect", async () => {
  vi.spyOn(socket, "isConnected", "get").mockReturnValue(true);
  const ask = vi.spyOn(socket, "sendAndListen").mockImplementation(async (request) => {
    const { method, params = [] } = request as { method: string; params?: readonly unknown[] };
    if (method !== LOAD) return [] as never;
    // Answers with one message for each requested index.
    return params.flat().map((index) => said("chat 0", Number(index))) as never;
  });
  const load = vi.spyOn(chatMessagesListStore, "loadMoreList");
  const isReady = vi.fn();
  draw(<MenuList className="dock" />);
  const id = chatsStore.subscribeChatsReadyEvent(isReady);
  const reconnect = async () => {
    // Forget the previous round, so that the wait below ends with the event of this one.
    isReady.mockClear();
    listAll();
    await vi.waitFor(() => expect(isReady).toHaveBeenCalled());
    // The event only starts the loading, so wait for its results, too.
    await Promise.all(load.mock.results.map(({ value }) => value));
  };
  await reconnect();
  // 11 is above the limit of 10 in `preloadRecentChats`, so the next round has to skip this chat.
  expect(getChat("chat 0").latestMessageIndexes).toHaveLength(11);
  // Only requests of the second round count.
  ask.mockClear();
  await reconnect();
  expect(ask).not.toHaveBeenCalledWith(expect.objectContaining({ method: LOAD }));
  chatsStore.unsubscribeChatsReadyEvent(id);
});
