import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { chatsStore } from "@/core/im/chats-store";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { getRoutePathArray } from "@/core/ui/router";
import { setDebugLogLevel } from "@/utils/debug";
import ChatJoinPublic from ".";

setDebugLogLevel(0);

const PUBLIC = ["held", "left", "other"].map((gid, place) => ({
  ...{ gid, id: place + 1, name: `${gid} GROUP`, type: "group", public: true, members: [2] },
}));

let answerJoin: () => unknown;

beforeEach(async () => {
  await initLang();
  await enter();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(socket, "sendAndListen").mockImplementation(async (request) => {
    const { method } = SocketMessage.create(request);
    if (method === "chatGetPublicList") return PUBLIC as never;
    return (method === "chatJoin" ? answerJoin() : undefined) as never;
  });
  list({ gid: "held" }, { gid: "left" });
  chatsStore.removeChat("left");
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

const names = () =>
  [...stage.querySelectorAll(".item .title")].map(({ textContent }) => textContent);
const joinButton = (name = "") =>
  page.getByRole("button", {
    name: name
      ? lang.format("chat.create.joinGroup.format", name)
      : lang.string("chat.create.join"),
  });

test("groups that the user has left can be found and joined", async () => {
  const close = vi.fn();
  draw(<ChatJoinPublic onRequestClose={close} />);
  await vi.waitFor(() => expect(names()).toEqual(["left GROUP", "other GROUP"]));
  await expect.element(joinButton()).toBeDisabled();
  const search = page.getByPlaceholder(lang.string("common.search"));
  await userEvent.fill(search, "Other g");
  await vi.waitFor(() => expect(names()).toEqual(["other GROUP"]));
  await userEvent.fill(search, "left");
  await vi.waitFor(() => expect(names()).toEqual(["left GROUP"]));
  await page.getByText("left GROUP").click();

  answerJoin = () => Promise.reject(new Error("full"));
  await joinButton("left GROUP").click();
  await expect.element(page.getByText("full")).toBeVisible();
  expect(close).not.toHaveBeenCalled();

  answerJoin = () => true;
  await joinButton("left GROUP").click();
  await vi.waitFor(() => expect(close).toHaveBeenCalled());
  expect(getRoutePathArray()).toEqual(["chats", "groups", "left"]);
});
