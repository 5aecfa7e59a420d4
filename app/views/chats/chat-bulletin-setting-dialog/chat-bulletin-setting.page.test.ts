import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { enter, leave } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import type { User } from "@/core/profile/user";
import type { ChatBulletinSetting } from "@/core/profile/user-config";
import { setDebugLogLevel } from "@/utils/debug";
import { showChatBulletinSettingDialog } from ".";

setDebugLogLevel(0);

const PENDING: ChatBulletinSetting = { type: "bulletin", duration: 2, unit: "week" };

let user: User;

beforeEach(async () => {
  await initLang();
  user = await enter();
});
afterEach(leave);

const press = (key: string) => page.getByRole("button", { name: lang.string(key) }).click();

test.each<[string, ChatBulletinSetting | null, () => Promise<void>, ChatBulletinSetting | null]>([
  [
    "0 days are saved as one day",
    null,
    () => userEvent.keyboard("0{Enter}"),
    { type: "notice", duration: 1, unit: "day" },
  ],
  ["the button removes the chosen settings", PENDING, () => press("chat.bulletin.cancel"), null],
  ["Escape keeps the earlier settings", PENDING, () => userEvent.keyboard("5{Escape}"), PENDING],
  [
    "confirming without a change keeps the settings",
    PENDING,
    () => press("common.confirm"),
    PENDING,
  ],
])("an announcement: %s", async (_, before, act, after) => {
  user.config.setChatBulletinSetting("a", before);
  showChatBulletinSettingDialog({ gid: "a" });
  const dialog = page.getByRole("dialog");
  await expect.element(dialog).toHaveClass("in");
  await userEvent.clear(dialog.getByRole("spinbutton"));
  if (before) await userEvent.keyboard("2");
  await act();
  await expect.element(dialog).not.toBeInTheDocument();
  expect(user.config.getChatBulletinSetting("a")).toEqual(after);
});

test("units of time have the language of the client", async () => {
  lang.change("ja", { ...lang.data });
  showChatBulletinSettingDialog({ gid: "a" });
  const units = page.getByRole("dialog").getByRole("combobox");
  await expect.element(units).toHaveTextContent("分時間日週間");
  await userEvent.keyboard("{Escape}");
});
