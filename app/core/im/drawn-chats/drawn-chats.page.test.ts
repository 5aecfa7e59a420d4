import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { asStop } from "@/core/events";
import { startActiveChat } from "@/core/im/chat-active-state";
import { getRoutePath } from "@/core/ui/router";
import { openRoute } from "@/core/ui/testing/open-route";
import { isFatal, startDrawnChats } from ".";

const read = () => localStorage.getItem("CHATS_BEING_DRAWN");

test("a chat that has blocked the page isn't opened automatically until it could be rendered", async () => {
  await openRoute("chats", "recents", "hostile");
  localStorage.setItem("CHATS_BEING_DRAWN", '["hostile"]');
  const stop = asStop(startDrawnChats(), startActiveChat());
  expect(getRoutePath()).toBe("#/chats");
  expect(isFatal("hostile")).toBe(true);

  await openRoute("chats", "recents", "harmless");
  expect(read()).toBe('["hostile","harmless"]');
  await vi.waitFor(() => expect(read()).toBe('["hostile"]'));

  await openRoute("chats", "recents", "hostile");
  await vi.waitFor(() => expect(read()).toBeNull());
  expect(isFatal("hostile")).toBe(false);
  stop();
});
