import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { chatsStore } from "@/core/im/chats-store";
import { enter, getChat, leave, list, ME } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { getRoutePathArray } from "@/core/ui/router";
import { openRoute } from "@/core/ui/testing/open-route";
import { setDebugLogLevel } from "@/utils/debug";
import ChatView from "./chat-view";

setDebugLogLevel(0);

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
  await initLang();
  await enter();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

test("a dissolved group whose time has ended makes room for the next chat as soon as it is opened", async () => {
  list({ gid: "over", dismissDate: 1_000_000_000 }, { gid: "next" });
  const show = (hidden: boolean): void =>
    draw(
      <>
        <div id="appChatsMenuList">
          <div className="app-menu-chat-item" data-gid="next" />
        </div>
        <ChatView chatGid="over" hidden={hidden} />
      </>,
    );
  await openRoute("chats", "recents", "next");
  show(true);
  await openRoute("chats", "recents", "over");
  show(false);
  await vi.waitFor(() => expect(getRoutePathArray()[2]).toBe("next"));
  expect(stage.textContent).toBe("");
});

test("a colleague who is still there can be written to, whatever the chat's record says", async () => {
  const gid = `${ME}&2`;
  list({ gid, type: "one2one", theOtherMemberID: 2 });
  getChat(gid).isDeleted = true;
  const store = vi.spyOn(chatsStore, "store");
  draw(<ChatView chatGid={gid} />);
  await vi.waitFor(() => expect(getChat(gid).isDeleted).toBe(false));
  expect(stage.querySelector(".app-chat-locked")).toBeNull();
  expect(stage.querySelector("[contenteditable=true]")).not.toBeNull();
  expect(store).toHaveBeenCalledOnce();
});
