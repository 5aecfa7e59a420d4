import "@/platform/testing/bridge";
import { beforeEach, expect, test, vi } from "vitest";
import { getRoutePath, parseRoutePath } from "@/core/ui/router";
import { openRoute } from "@/core/ui/testing/open-route";
import { setDebugLogLevel } from "@/utils/debug";
import {
  activeNextChatOnMenu,
  getActiveChatGid,
  isActiveChat,
  isOpenedActiveChat,
  onActiveChat,
  setActiveChat,
  startActiveChat,
} from ".";

setDebugLogLevel(0);
startActiveChat();

beforeEach(() => openRoute("contacts"));

test("the route determines the open chat, which stays active while other sections are shown", async () => {
  const heard = vi.fn();
  onActiveChat(heard);
  await openRoute("chats", "recents", "1&2");
  await openRoute("chats", "groups", "1&2");
  expect(setActiveChat("1&2")).toBe(false);
  await openRoute("contacts");
  expect(heard.mock.calls).toEqual([
    ["1&2", "recents"],
    ["1&2", "groups"],
  ]);
  expect([getActiveChatGid(), isActiveChat("1&2"), isOpenedActiveChat("1&2")]).toEqual([
    "1&2",
    true,
    false,
  ]);
  expect(setActiveChat("1&2", { autoScrollBehavior: "smooth" })).toBe(true);
  expect(parseRoutePath(getRoutePath())).toMatchObject({
    pathList: ["chats", "groups", "1&2"],
    params: { autoScrollBehavior: "smooth" },
  });
});

test("a chat becomes active before another key can be pressed, and is announced once", async () => {
  const heard = vi.fn();
  onActiveChat(heard);
  const isAnnounced = new Promise((resolve) => {
    addEventListener("hashchange", resolve, { once: true });
  });
  setActiveChat("next");
  expect(getActiveChatGid()).toBe("next");
  await isAnnounced;
  expect(heard).toHaveBeenCalledOnce();
});

/** Gids can contain any character. */
const ODD = 'x"],b';

test.each<[string, string[], string, string | null]>([
  ["the previous one in the list", ["a", "b", ODD], ODD, "b"],
  ["the next one, if the first was open", [ODD, "b"], ODD, "b"],
  ["the first one, if the open chat isn't in the list", ["a", "b"], ODD, "a"],
  ["none, if it was the only one", [ODD], ODD, null],
])("if a chat disappears, another one opens: %s", async (_, gids, left, expected) => {
  const menu = document.createElement("div");
  menu.id = "appChatsMenuList";
  document.body.replaceChildren(menu);
  for (const gid of gids) {
    const item = document.createElement("a");
    item.className = "app-menu-chat-item";
    item.dataset.gid = gid;
    menu.append(item);
  }
  expect(activeNextChatOnMenu({ lastChatGid: "another" })).toBe(false);
  await openRoute("chats", "recents", left);
  expect(activeNextChatOnMenu({ lastChatGid: left })).toBe(expected !== null);
  if (expected) expect(isOpenedActiveChat(expected)).toBe(true);
});
