import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import config from "@/config";
import { initLang } from "@/core/lang";
import { showEmojiPopover } from "./emoji-popover";

test("emoji that are displayed as characters include flags, but not those of countries", async () => {
  await initLang();
  config.ui["chat.useNativeEmoji"] = true;
  const select = vi.fn();
  await showEmojiPopover({ x: 10, y: 10, target: null }, select);
  await page.getByRole("tab", { name: "旗帜" }).click();
  const flags = () => page.getByRole("tabpanel").getByRole("button");
  await expect.element(flags().first()).toBeVisible();
  const names = flags()
    .elements()
    .map(({ ariaLabel }) => ariaLabel);
  expect(names).toContain("rainbow flag");
  expect(names).not.toContain("flag cn");
  await flags().first().click();
  expect(select.mock.lastCall?.[0]).toMatchObject({ id: expect.any(String) });
});
