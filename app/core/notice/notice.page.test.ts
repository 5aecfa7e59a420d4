import "@/platform/testing/bridge";
import { beforeEach, expect, test, vi } from "vitest";
import config from "@/config";
import { lang } from "@/core/lang";
import { createUser, setCurrentUser } from "@/core/profile";
import platform from "@/platform";
import {
  getCurrentNotice,
  isMatchWindowCondition,
  setChatsPageTest,
  startNotice,
  updateNotice,
} from ".";

vi.spyOn(console, "log").mockImplementation(() => {});
const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
startNotice();
lang.change("en", { "member.status.online": "Online", "member.status.busy": "Busy" });

const outputs = {
  playSound: vi.fn(),
  setBadgeLabel: vi.fn(),
  updateTrayIcon: vi.fn(),
  showNotification: vi.fn(async (_: object): Promise<unknown> => undefined),
  requestAttention: vi.fn(),
};
const desktop = { isOpen: true, isFocused: true };
const ui = {
  isWindowOpen: () => desktop.isOpen,
  isWindowOpenAndFocus: () => desktop.isOpen && desktop.isFocused,
};
const title = config.pkg.displayName;

beforeEach(() => {
  Object.assign(platform.modules, { notify: outputs, ui });
  updateNotice();
  vi.clearAllMocks();
});

test.each([
  [undefined, ""],
  [0, ""],
  [99, "99"],
  [100, "99+"],
])("an unread count of %s on the badge", (count, badge) => {
  updateNotice(count === undefined ? {} : { count });
  expect(outputs.setBadgeLabel).toHaveBeenCalledWith(badge);
  expect(outputs.updateTrayIcon).not.toHaveBeenCalled();
});

test("a new message is shown in all places, and remains when the user's status changes", () => {
  const user = createUser({ server: "https://a.b", account: "mia" });
  user.status = "online";
  setCurrentUser(user);
  expect(outputs.updateTrayIcon).toHaveBeenLastCalledWith(`${title} - mia [Online]`);
  updateNotice({
    sound: "message",
    count: 3,
    userInfo: "mia [Online]",
    tray: { label: "3 new", flash: true },
    notification: "Tom",
  });
  expect(outputs.playSound).toHaveBeenCalledWith("message");
  expect(outputs.updateTrayIcon).toHaveBeenLastCalledWith(
    `${title} - mia [Online] - 3 new`,
    true,
    "3",
  );
  const icon = expect.stringContaining("media/img/");
  expect(outputs.showNotification).toHaveBeenCalledWith({ title: "Tom", icon, silent: true });
  vi.clearAllMocks();
  user.status = "busy";
  expect(outputs.setBadgeLabel).toHaveBeenLastCalledWith("3");
  expect(outputs.updateTrayIcon).toHaveBeenLastCalledWith(
    `${title} - mia [Busy] - 3 new`,
    true,
    "3",
  );
  expect(outputs.playSound).not.toHaveBeenCalled();
  expect(outputs.showNotification).not.toHaveBeenCalled();
});

test("after the logout, the tray icon shows no name and doesn't flash", () => {
  const user = createUser({ server: "https://a.b", account: "mia" });
  user.status = "online";
  setCurrentUser(user);
  updateNotice({ count: 3, userInfo: "mia [Online]", tray: { label: "3 new", flash: true } });
  updateNotice();
  user.markUnverified();
  expect(outputs.updateTrayIcon).toHaveBeenLastCalledWith(title);
});

test("if the system doesn't support one kind of notification, the others are still shown", async () => {
  outputs.showNotification.mockRejectedValueOnce(new Error("denied"));
  const notice = { count: 1, notification: { title: "Tom", silent: false } };
  updateNotice(notice);
  await vi.waitFor(() => expect(warn).toHaveBeenCalled());
  Object.assign(platform.modules, { notify: undefined });
  updateNotice({ ...notice, sound: "message", tray: { flash: true } });
  expect(getCurrentNotice()).toMatchObject(notice);
});

test.each([
  ["always", true, [true, true, true, true]],
  ["without a setting", "", [true, true, true, true]],
  ["never", false, [false, false, false, false]],
  ["only while the window is hidden", "onWindowHide", [false, false, false, true]],
  ["only while the chats aren't visible", "onWindowBlur", [false, true, true, true]],
] as const)("notices %s", (_, condition, expected) => {
  const cases = [
    { isOpen: true, isFocused: true, isChats: true },
    { isOpen: true, isFocused: true, isChats: false },
    { isOpen: true, isFocused: false, isChats: true },
    { isOpen: false, isFocused: false, isChats: true },
  ];
  const answers = cases.map(({ isChats, ...window }) => {
    Object.assign(desktop, window);
    setChatsPageTest(() => isChats);
    return isMatchWindowCondition(condition);
  });
  expect(answers).toEqual(expected);
});
