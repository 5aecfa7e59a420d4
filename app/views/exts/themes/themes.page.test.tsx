import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { beforeEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { initLang } from "@/core/lang";
import { createExtension } from "@/exts/extension";
import { triggerExtensionChange } from "@/exts/exts";
import AppThemes from ".";

function add(name: string, themes: readonly string[], manifest: object = {}) {
  const described = themes.map((each) => ({ name: each, color: "#123" }));
  const pkg = { name, type: "theme", version: "1", themes: described, ...manifest };
  const extension = createExtension(pkg, {});
  triggerExtensionChange(extension, "add");
  return extension;
}

beforeEach(() => initLang());

const shown = () => [...stage.querySelectorAll("h2, button")].map((each) => each.textContent);

test("themes are listed by package, searched and chosen", async () => {
  const sky = add("sky", ["dawn", "noon", "dusk"], { author: { name: "Ada" } });
  add("sea", ["calm", "dusk storm"]);
  draw(<AppThemes />);
  await expect.element(page.getByText("5 个主题")).toBeVisible();
  expect(shown()).toEqual(["sky@Ada", "dawn", "noon", "dusk", "sea", "calm", "dusk storm"]);

  await page.getByPlaceholder("搜索").fill("dusk");
  await expect.element(page.getByText("2 个主题")).toBeVisible();
  expect(shown()).toEqual(["sky@Ada", "dusk", "sea", "dusk storm"]);

  const storm = page.getByRole("button", { name: "dusk storm" });
  await storm.click();
  await expect.element(storm).toHaveAttribute("aria-pressed", "true");
  await expect.element(page.getByRole("alert")).toHaveTextContent("没有找到可用的 CSS 样式文件");

  sky.disabled = true;
  triggerExtensionChange(sky);
  await expect.element(page.getByText("1 个主题")).toBeVisible();
});
