import "@/platform/testing/bridge";
import { draw } from "@tests/stage";
import { beforeAll, beforeEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { lang } from "@/core/lang";
import { defaultUserConfig } from "@/core/profile/user-default-config";
import { type LangKey, zhCN } from "@/lang/zh-cn";
import platform from "@/platform";
import UserSetting from "./user-setting";

beforeAll(() => lang.change("zh-cn", zhCN));

const show = (settings: object = {}) =>
  draw(
    <UserSetting key={JSON.stringify(settings)} settings={{ ...defaultUserConfig, ...settings }} />,
  );
const field = (key: LangKey) => page.getByLabelText(lang.string(key), { exact: true });
const isShown = (key: LangKey) => field(key).elements().length > 0;

beforeEach(() => show());

test.each<[LangKey, LangKey[]]>([
  [
    "setting.notification.enableSoundNotification",
    ["setting.notification.playSoundCondition", "setting.notification.muteOnUserIsBusy"],
  ],
  ["setting.notification.flashTrayIcon", ["setting.notification.flashTrayIconCondition"]],
  [
    "setting.notification.enableWindowNotification",
    [
      "setting.notification.windowNotificationCondition",
      "setting.notification.safeWindowNotificationTip",
    ],
  ],
])("%s shows or hides the settings that depend on it", async (main, others) => {
  const before = others.map(isShown);
  await field(main).click();
  expect(others.map(isShown)).toEqual(before.map((was) => !was));
});

test("settings that this system doesn't support are hidden", () => {
  expect(isShown("setting.windows.zoomFactor")).toBe(true);
  const { setZoomFactor } = platform.modules.ui;
  Object.assign(platform.modules.ui, { setZoomFactor: undefined });
  show({ changed: true });
  Object.assign(platform.modules.ui, { setZoomFactor });
  expect(isShown("setting.windows.zoomFactor")).toBe(false);
});

test("restoring the defaults also updates the shortcut fields, and keeps the zoom", async () => {
  show({ "shortcut.focusWindow": "Ctrl+Alt+Q", "local.ui.zoomFactor": "1.2" });
  const hotkey = field("setting.hotkeys.globalFocusWindow");
  await expect.element(hotkey).toHaveValue("Ctrl+Alt+Q");
  await page.getByText(lang.string("setting.reset.btn")).click();
  await expect.element(hotkey).toHaveValue("Ctrl+Alt+X");
  await expect.element(field("setting.windows.zoomFactor")).toHaveValue("1.2");
});
