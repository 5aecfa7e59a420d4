import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fillDialogs } from "@/core/dialogs";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { setDebugLogLevel } from "@/utils/debug";
import { mainDialogs } from "@/views/dialogs";
import { showChatShareDialog } from ".";

setDebugLogLevel(0);
fillDialogs(mainDialogs);

vi.mock("@/views/chats/chats-select-dialog", () => ({
  showChatsSelectDialog: async () => ["g", "h"],
}));

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await initLang();
  await enter();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

const toasts = () =>
  [...document.querySelectorAll(".messager .content")].map((one) => one.textContent);

test.each<[string, string[], object, () => string]>([
  ["sent to all chats", [], {}, () => lang.format("chat.share.sendSuccess", 2)],
  ["one chat has refused it", ["h"], {}, () => lang.format("chat.share.sendFail", 1)],
  [
    "the user isn't allowed to speak in one chat any more",
    [],
    { committers: "$ADMINS" },
    () => lang.string("chat.committers.blockedTip"),
  ],
])("shows the result: %s", async (_, refused, about, text) => {
  list({ gid: "g" }, { gid: "h", ...about });
  vi.spyOn(socket, "isConnected", "get").mockReturnValue(true);
  vi.spyOn(socket, "sendAndListen").mockImplementation(async (value) => {
    const { params } = SocketMessage.create(value);
    if (refused.some((gid) => JSON.stringify(params).includes(`"cgid":"${gid}"`))) {
      throw new Error("refused");
    }
    return SocketMessage.create({ method: "messageSend" }) as never;
  });
  await showChatShareDialog("hello");
  await expect.poll(toasts).toContain(text());
});

test("if a function is passed, it gets the selected chats and nothing is sent", async () => {
  list({ gid: "g" }, { gid: "h" });
  const send = vi.spyOn(socket, "sendAndListen");
  const take = vi.fn();
  await showChatShareDialog(take);
  expect(take.mock.calls[0]?.[0]).toMatchObject([{ gid: "g" }, { gid: "h" }]);
  expect(send).not.toHaveBeenCalled();
});
