import "@/platform/testing/bridge";
import "@/style/index.css";
import { beforeAll, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { lang } from "@/core/lang";
import { createExtension } from "@/exts/extension";
import { zhCN } from "@/lang/zh-cn";
import { showExtensionInstallDialog } from "@/views/exts/extension-install-dialog";

beforeAll(() => lang.change("zh-cn", zhCN));

const manifest = { name: "board", type: "app", version: "1", displayName: "Board" };
const ask = (members: object) =>
  showExtensionInstallDialog(createExtension({ ...manifest, ...members }, { localPath: "/a" }));

test.each([
  ["agreeing", true, () => page.getByRole("button", { name: "安装" }).click()],
  ["the cancel button", false, () => page.getByRole("button", { name: "取消" }).click()],
  ["the close button", false, () => page.getByRole("button", { name: "关闭" }).click()],
  ["the keyboard", false, () => userEvent.keyboard("{Escape}")],
])("the question is answered by %s", async (_, answer, act) => {
  const asked = ask({});
  // Keys pressed before the dialog has appeared don't close it.
  const findShown = () => document.querySelector(".display-stage-shown")?.textContent;
  await expect.poll(findShown).toContain("安装“Board”");
  await act();
  expect(await asked).toBe(answer);
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});

test("another question refuses the one before", async () => {
  const first = ask({});
  const second = ask({ displayName: "Notes" });
  expect(await first).toBe(false);
  await expect.element(page.getByText("安装“Notes”")).toBeVisible();
  await page.getByRole("button", { name: "安装" }).click();
  expect(await second).toBe(true);
});

test.each([
  ["https://board.example", false],
  ["index.html", true],
])("an app with the page %s warns of local access: %s", async (webViewUrl, isWarned) => {
  const asked = ask({ appType: "webView", webViewUrl });
  const warning = page.getByText(zhCN["ext.api.level.description.L7"]);
  await expect.element(page.getByText(zhCN["exts.installWarning"])).toBeVisible();
  await expect.poll(() => warning.elements().length).toBe(isWarned ? 1 : 0);
  await page.getByRole("button", { name: "取消" }).click();
  await asked;
});
