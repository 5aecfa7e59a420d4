import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { chatsStore } from "@/core/im/chats-store";
import { enter, getChat, leave, list } from "@/core/im/testing/account";
import { membersStore } from "@/core/members/members-store";
import { setDebugLogLevel } from "@/utils/debug";
import { connectExtensions } from "@/utils/testing/extensions";
import "./extension-operations";
import "./extension-queries";

setDebugLogLevel(0);

const call = connectExtensions(new Set());
const use = (api: string, ...args: unknown[]) => call("tickets", api, ...args);

beforeEach(async () => {
  await enter();
  list({ gid: "mine" }, { gid: "1&2", type: "one2one" });
});
afterEach(leave);

test("extensions receive proxies of chats, messages and members, also from subscriptions", async () => {
  const mine = getChat("mine");
  expect(use("im.getChat", "mine")).toBe(mine.proxy);
  expect(use("im.queryChats", (_: unknown, gid: string) => gid === "mine")).toEqual([mine.proxy]);
  expect(use("members.getMember", 2)).toBe(membersStore.peekCacheItem(2)?.memberProxy);
  const changed = vi.fn();
  const subscription = use("im.subscribeChats", "mine", changed);
  chatsStore.store(mine);
  await expect.poll(() => changed.mock.lastCall).toEqual([mine.proxy]);
  use("im.unsubscribeChats", subscription);
  expect(await use("im.createGroupChat", [2])).toBe(getChat("1&2").proxy);
});

test("if an extension changes a returned list, the client's data stays the same", () => {
  const getList = () => Object(use("im.getChatMessageList", "mine"));
  getList().list.push(7);
  expect(getList()).toMatchObject({ cgid: "mine", list: [] });
});
