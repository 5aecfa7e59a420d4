import "@/platform/testing/bridge";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { displayGetRef, displayShow } from "@/components/display";
import { PICTURE_LAYER } from "@/components/picture-layer";
import type { RawValues } from "@/core/db/entity";
import { chatsStore } from "@/core/im/chats-store";
import { enter, getChat, leave, list, push } from "@/core/im/testing/account";
import { lang } from "@/core/lang";
import { getCurrentNotice } from "@/core/notice";
import type { User } from "@/core/profile/user";
import { socket } from "@/core/server/app-socket";
import { openRoute } from "@/core/ui/testing/open-route";
import platform from "@/platform";
import { setDebugLogLevel } from "@/utils/debug";
import { initIMNotice } from ".";

setDebugLogLevel(0);

const outputs = {
  playSound: vi.fn(),
  setBadgeLabel: vi.fn(),
  updateTrayIcon: vi.fn(),
  showNotification: vi.fn(async (_: { title: string; body?: string; click?(): unknown }) => {}),
  requestAttention: vi.fn(),
};
const desktop = { isOpen: true, isFocused: false };
let focus = (): unknown => undefined;

/** Id of the newest message. Ids increase over all tests, as on a server. */
let lastID = 1000;
const say = (gid: string, index: number, fields: RawValues = {}): number => {
  const about = { user: 2, type: "normal", contentType: "plain", content: `text ${index}` };
  lastID++;
  const date = Math.floor(Date.now() / 1000);
  push("messageSend", [
    { id: lastID, index, gid: `m${lastID}`, cgid: gid, date, ...about, ...fields },
  ]);
  return lastID;
};

/** Runs all timers between a message and its notification. */
const settle = () => vi.advanceTimersByTimeAsync(1500);

let user: User;

beforeAll(() => {
  lang.change("en", {
    "notification.memberSays.format": "{0} says",
    "notification.receviedMessages.format": "New messages: {0}",
  });
  Object.assign(platform.modules, { notify: outputs });
  Object.assign(platform.modules.ui, {
    isWindowOpen: () => desktop.isOpen,
    isWindowFocus: () => desktop.isFocused,
    isWindowOpenAndFocus: () => desktop.isFocused,
    onWindowFocus: (listener: typeof focus) => {
      focus = listener;
    },
    setFullScreen: async () => {},
    showAndFocusWindow: async () => {},
  });
  initIMNotice();
});
beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(socket, "sendAndListen").mockResolvedValue(true as never);
  Object.assign(desktop, { isOpen: true, isFocused: false });
  await openRoute("contacts");
  user = await enter();
  vi.useFakeTimers();
  list({ gid: "g" }, { gid: "h" }, { gid: "1&2", type: "one2one", members: [1, 2] });
  await settle();
  vi.clearAllMocks();
});
afterEach(async () => {
  vi.useRealTimers();
  await leave();
});

const badge = () => outputs.setBadgeLabel.mock.lastCall?.[0];

test("the badge is updated when messages arrive, are read or muted, and when a chat is left", async () => {
  say("g", 1);
  say("g", 2);
  say("h", 1);
  await settle();
  expect(badge()).toBe("3");
  push("chatMute", { gid: "g", mute: true });
  await settle();
  expect(badge()).toBe("1");
  push("chatMute", { gid: "g", mute: false });
  push("chatSetLastReadMessageByIndex", { gid: "g", id: 1 });
  await settle();
  expect(badge()).toBe("2");
  push("chatLeave", { gid: "h", members: [2] });
  await settle();
  expect(badge()).toBe("1");
  await openRoute("chats", "recents", "g");
  await settle();
  expect(badge()).toBe("");
  expect(getCurrentNotice()).toMatchObject({ count: 0, tray: { label: "", flash: false } });
});

test("a chat that opens in a hidden window is only marked as read when the window is shown", async () => {
  say("g", 1);
  desktop.isOpen = false;
  await openRoute("chats", "recents", "g");
  await settle();
  expect(badge()).toBe("1");
  Object.assign(desktop, { isOpen: true, isFocused: true });
  focus();
  await settle();
  expect(badge()).toBe("");
});

test("an open chat is marked as read when the window gets the focus", async () => {
  await openRoute("chats", "recents", "g");
  await settle();
  say("g", 1);
  await settle();
  expect(badge()).toBe("1");
  desktop.isFocused = true;
  focus();
  await settle();
  expect(getChat("g").unreadMessagesCount).toBe(0);
  expect(badge()).toBe("");
});

test("the tray icon stops flashing when the window comes to the front or flashing is switched off", async () => {
  const isFlashing = () => outputs.updateTrayIcon.mock.lastCall?.[1];
  user.config.flashTrayIconCondition = "onWindowBlur";
  say("g", 1);
  await settle();
  expect(isFlashing()).toBe(true);
  await openRoute("chats", "recents", "h");
  desktop.isFocused = true;
  focus();
  await settle();
  expect(isFlashing()).toBe(false);
  user.config.flashTrayIconCondition = "";
  await settle();
  expect(isFlashing()).toBe(true);
  user.config.flashTrayIcon = false;
  await settle();
  expect(isFlashing()).toBe(false);
});

test.each<[string, Record<string, unknown>, number]>([
  ["played for a new message", {}, 1],
  ["not played while the user is busy", { status: "busy" }, 0],
  [
    "played while the user is busy, if the setting allows it",
    { status: "busy", muteOnUserIsBusy: false },
    1,
  ],
  ["not played for a muted chat", { mute: true }, 0],
  ["not played if sounds are switched off", { enableSound: false }, 0],
])("sounds: %s", async (_, { status, mute, ...settings }, times) => {
  Object.assign(user.config, { playSoundCondition: true, ...settings });
  if (status) Object.assign(user, { status });
  if (mute) push("chatMute", { gid: "g", mute });
  say("g", 1);
  await settle();
  expect(outputs.playSound).toHaveBeenCalledTimes(times);
});

const shown = () =>
  outputs.showNotification.mock.calls.map(([{ title, body }]) => [title, body ?? ""]);

test("notifications contain sender and text, appear once, and open the chat in front of other views", async () => {
  user.config.enableWindowNotification = true;
  say("1&2", 1, { content: "Lunch?" });
  await settle();
  push("chatMute", { gid: "h", mute: true });
  push("chatMute", { gid: "h", mute: false });
  await settle();
  expect(shown()).toEqual([["Tom says", "Lunch?"]]);
  const isPictureShown = () => Boolean(displayGetRef("picture")?.isShow);
  displayShow({ id: "picture", className: PICTURE_LAYER, content: "" });
  await vi.waitUntil(isPictureShown);
  await outputs.showNotification.mock.lastCall?.[0].click?.();
  expect(isPictureShown()).toBe(false);
  expect(location.hash).toBe("#/chats/recents/1&2");
  const own = say("g", 1, { user: 1 });
  const recalled = say("g", 2);
  push("messageRetract", [
    { id: recalled, index: 2, gid: `m${recalled}`, cgid: "g", user: 2, deleted: true },
  ]);
  await settle();
  expect(own).toBeLessThan(recalled);
  expect(shown()).toHaveLength(1);
});

test("an announcement is shown before newer messages, and notified once", async () => {
  user.config.enableWindowNotification = true;
  const announce = (index: number, content: string) => {
    const data = JSON.stringify({ type: "bulletin", expiration: Date.now() + 60_000 });
    say("g", index, { type: "bulletin", content, data });
  };
  const bodies = () => shown().map(([, body]) => body);
  announce(1, "Fire drill");
  say("h", 1);
  await settle();
  chatsStore.muteChatUnreadMessages("h");
  await settle();
  expect(bodies()).toEqual(["Fire drill"]);
  announce(2, "It is over");
  await settle();
  say("h", 2);
  await settle();
  expect(bodies()).toEqual(["Fire drill", "It is over", "text 2"]);
});

test("messages are notified after a change of account, also if their ids are lower", async () => {
  user.config.enableWindowNotification = true;
  say("1&2", 1);
  await settle();
  vi.useRealTimers();
  await leave();
  user = await enter();
  vi.useFakeTimers();
  user.config.enableWindowNotification = true;
  list({ gid: "1&2", type: "one2one", members: [1, 2] });
  say("1&2", 1, { id: 7, content: "Welcome" });
  await settle();
  expect(shown().at(-1)).toEqual(["Tom says", "Welcome"]);
});

test("messages are notified, also after a notification of an extension", async () => {
  vi.useRealTimers();
  await leave();
  user = await enter(["tavobot"]);
  vi.useFakeTimers();
  user.config.enableWindowNotification = true;
  list({ gid: "1&2", type: "one2one", members: [1, 2] });
  await settle();
  push("syncNotifications", [{ title: "Build", sender: { id: "ext-ci", realname: "CI" } }]);
  await settle();
  say("1&2", 1, { content: "Lunch?" });
  await settle();
  expect(shown().map(([title]) => title)).toEqual(["CI", "Tom says"]);
});

test("a private notification only contains the number of messages, and only appears for new ones", async () => {
  Object.assign(user.config, { enableWindowNotification: true, safeWindowNotification: true });
  push("chatMute", { gid: "h", mute: true });
  say("1&2", 1, { content: "secret" });
  await settle();
  say("g", 1);
  await settle();
  expect(shown()).toEqual([
    ["New messages: 1", ""],
    ["New messages: 2", ""],
  ]);
  say("h", 1);
  await settle();
  chatsStore.muteChatUnreadMessages("g");
  await settle();
  expect(badge()).toBe("1");
  expect(shown()).toHaveLength(2);
});
