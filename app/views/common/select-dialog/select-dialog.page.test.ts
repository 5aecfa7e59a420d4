import "@/platform/testing/bridge";
import "@/style/index.css";
import { afterEach, beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { chatsStore } from "@/core/im/chats-store";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { setDebugLogLevel } from "@/utils/debug";
import { type SelectEntry, type SelectGroup, showSelectDialog } from ".";
import { keyOf } from "./choice";

setDebugLogLevel(0);

beforeEach(async () => {
  await initLang();
  await enter();
  list({ gid: "a", name: "Alpha" }, { gid: "b", name: "Beta" });
});
afterEach(leave);

const dialog = page.getByRole("dialog");
const row = (name: string) => dialog.getByRole("checkbox", { name });
const button = (name: string) => dialog.getByRole("button", { name, exact: true });

const build = (search: string): SelectGroup => ({
  root: true,
  list: [
    {
      type: "group",
      title: "Groups",
      list: chatsStore.getGroupsChats().filter(({ name }) => name?.includes(search)),
    },
    { type: "group", title: "People", list: membersStore.getMembers([2]) as SelectEntry[] },
  ],
});

test("a search expands the groups, and the results are returned in the order of selection", async () => {
  const selections = [{ id: "c", title: "Chosen before" }];
  const chosen = showSelectDialog(build, { selections, primaryBtnText: "Send" });
  await expect.element(button("Send")).toHaveAttribute("aria-disabled", "true");
  expect(row("Beta").elements()).toEqual([]);
  const search = dialog.getByRole("textbox");
  await userEvent.fill(search, "Beta");
  await userEvent.click(row("Beta"));
  await userEvent.click(search);
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => row("Beta").elements()).toEqual([]);
  await userEvent.click(button("People"));
  await userEvent.click(row("Tom"));
  await userEvent.click(button("Send"));
  const entries = (await chosen) ?? [];
  expect(entries.map(keyOf)).toEqual(["c", "b", 2]);
});
