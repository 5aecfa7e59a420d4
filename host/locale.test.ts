import { expect, test } from "vitest";
import { nameBrowserLocale, readSystemLocale } from "./locale";

test.each([
  [{ LANG: "ja_JP.UTF-8" }, "ja-JP", "ja"],
  [{ LANG: "en_US.UTF-8", LC_MESSAGES: "vi_VN" }, "vi-VN", "vi"],
  [{ LANG: "ja_JP.UTF-8", LC_ALL: "zh_TW.UTF-8@radical" }, "zh-TW", "zh-TW"],
  [{ LANG: "C.UTF-8" }, "en-US", "en-US"],
  [{}, "en-US", "en-US"],
])("the language of %j", (environment, system, browser) => {
  expect(readSystemLocale(environment)).toBe(system);
  expect(nameBrowserLocale(system)).toBe(browser);
});
