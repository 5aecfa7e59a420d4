/*
 * Opens two chats one after the other, unmounts the page and compares the registered listeners
 * with those from before. One chat is one-to-one; the other holds a plain and a code message, so
 * the cleanup of rendered messages is covered too.
 */
import { getListeners } from "@tests/listeners";
import "@/core/chathistory-api/fill";
import "@/style/index.css";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { Router } from "wouter";
import { isWindowFocused } from "@/core/im/opened-chat";
import { enter, leave, list, push } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { openRoute } from "@/core/ui/testing/open-route";
import { setDebugLogLevel } from "@/utils/debug";
import ChatsPage from "@/views/chats";
import { useHashLocation } from "@/views/common/hash-location";

setDebugLogLevel(0);

/**
 * Fields shared by both messages; `cgid` puts them into chat "a".
 */
const said = { user: 2, cgid: "a", date: 1_700_000_000, type: "normal", data: "" };

beforeEach(async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  await page.viewport(1000, 750);
  await initLang();
  await enter();
  list({ gid: "a" }, { gid: "1&2", type: "one2one", lastMessageInfo: { index: 1, date: 1 } });
  push("messageSend", [
    { id: 1, gid: "m1", index: 1, contentType: "plain", content: "Look:", ...said },
    { id: 2, gid: "m2", index: 2, contentType: "code", content: '{"code":"a = 1"}', ...said },
  ]);
});
afterEach(leave);

test("the chats page removes its listeners when it is unmounted", async () => {
  // The first call subscribes to the window's state, so it must come before counting the listeners.
  isWindowFocused();
  const before = getListeners();
  // Chat "a" comes last, so its code message is on screen when the page is removed.
  for (const id of ["1&2", "a"]) {
    await openRoute("chats", "recents", id);
    const params = { app: "chats", filterType: "recents", id };
    draw(
      <Router hook={useHashLocation}>
        <ChatsPage className="" match={{ url: "", params }} />
      </Router>,
    );
    // The view's element id has an underscore for the ampersand: "1&2" becomes `#chat-view-1_2`.
    const box = `#chat-view-${id.replace("&", "_")} [contenteditable]`;
    // Waits for the text field, so that the view is really mounted before the next chat replaces
    // it.
    await vi.waitFor(() => expect(stage.querySelector(box)).not.toBeNull());
  }
  await vi.waitFor(() => expect(stage.textContent).toContain("a = 1"));
  draw(null);
  // Polled, because some listeners may be removed only after the unmount.
  await vi.waitFor(() => expect(getListeners()).toEqual(before));
});
