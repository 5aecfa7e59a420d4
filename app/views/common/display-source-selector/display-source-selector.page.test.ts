import { beforeAll, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { initLang, lang } from "@/core/lang";
import { showDisplaySourceSelector } from ".";

const sources = [
  { id: "window:5", name: "Screen time", type: "window" },
  { id: "screen:1", name: "Entire Screen", type: "screen" },
  { id: "screen:2", name: "Screen 2", type: "screen" },
] as const;

beforeAll(async () => {
  await initLang();
});

const dialog = page.getByRole("dialog");
const source = (name: string) => dialog.getByRole("radio", { name });
const confirm = () => userEvent.click(dialog.getByRole("button", { name: "选择", exact: true }));

test.each<[string, () => Promise<void>, unknown]>([
  ["the preselected one is confirmed", confirm, "window:5"],
  [
    "another one is selected and confirmed",
    () => userEvent.click(source("屏幕 2")).then(confirm),
    "screen:2",
  ],
  ["double click", () => userEvent.dblClick(source("整个屏幕")), "screen:1"],
  ["the dialog is closed", () => userEvent.keyboard("{Escape}"), "USER_CANCELED"],
])("choosing a screen or window to share: %s", async (_, act, expected) => {
  const answer = showDisplaySourceSelector(sources, { Lang: lang }).catch(({ code }) => code);
  await expect.element(source("Screen time")).toBeVisible();
  await expect.poll(() => document.querySelector(".display-stage-shown")).not.toBeNull();
  await act();
  expect(await answer).toBe(expected);
  await expect.poll(() => dialog.elements()).toEqual([]);
});
