import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Route, Router } from "wouter";
import { initUserDatabase } from "@/core/db";
import { saveWaitingRows } from "@/core/db/write-queue";
import { enter, leave, list, ME } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import { getRoutePath } from "@/core/ui/router";
import { openRoute } from "@/core/ui/testing/open-route";
import { setDebugLogLevel } from "@/utils/debug";
import ChatsPage from "@/views/chats";
import { useHashLocation } from "@/views/common/hash-location";
import Routes from "@/views/common/routes";

setDebugLogLevel(0);

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await initLang();
  await enter();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

const drawPage = () =>
  draw(
    <Router hook={useHashLocation}>
      <Route path={Routes.apps.__}>
        {(params) => <ChatsPage className="" match={{ url: "", params }} />}
      </Route>
    </Router>,
  );

test.each([
  ["only a section, as from the navigation bar", "#/chats", "#/chats/groups/open"],
  ["only a list", "#/chats/recents", "#/chats/recents/open"],
  [
    "a colleague's chat with its ids in reverse order",
    `#/chats/recents/2&${ME}`,
    `#/chats/recents/${ME}&2`,
  ],
  ["an unknown chat", "#/chats/recents/gone", "#/chats/recents/open"],
])("the route contains the open chat, also after one with %s", async (_, route, expected) => {
  list({ gid: "open", lastMessageInfo: { id: 1, index: 1, cgid: "open", date: 1 } });
  await openRoute("chats", "groups", "open");
  drawPage();
  await openRoute(route);
  await vi.waitFor(() => expect(getRoutePath()).toBe(expected));
  const id = `chat-view-${expected.split("/").at(-1)?.replace("&", "_")}`;
  await vi.waitFor(() => expect(stage.querySelector(".app-chat:not(.hidden)")?.id).toBe(id));
});

test("the next start opens the chat that was opened last, whatever was written elsewhere", async () => {
  const first = getCurrentUser()?.identify ?? "";
  const listChats = (date: number) =>
    list(
      ...["a", "last", "b", "unopened"].map((gid, place) => ({
        gid,
        lastMessageInfo: { id: place + 1, index: 1, cgid: gid, date: gid === "last" ? 1 : date },
        lastReadMessageIndex: 1,
      })),
    );
  listChats(1);
  for (const gid of ["a", "b", "last"]) {
    await openRoute("chats", "recents", gid);
    const openedAt = Date.now();
    // Nobody opens two chats in the same millisecond.
    await vi.waitUntil(() => Date.now() > openedAt);
  }
  await saveWaitingRows();
  await enter();
  await openRoute("chats", "recents", "gone");
  await initUserDatabase(first);
  listChats(Date.now() + 60_000);
  drawPage();
  await vi.waitFor(() => expect(getRoutePath()).toBe("#/chats/recents/last"));
});
