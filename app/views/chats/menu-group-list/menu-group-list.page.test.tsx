/*
 * Draws the category list for a logged-in test account and checks its headings: their language,
 * the order from the settings, moves by keyboard and which category starts open. The tests differ
 * in whether chats and settings are there before the list is drawn or arrive later, because the
 * list has to handle both.
 */
import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { enter, leave, list } from "@/core/im/testing/account";
import { lang } from "@/core/lang";
import { LangContext } from "@/core/lang/lang-context";
import { openRoute } from "@/core/ui/testing/open-route";
import { setDebugLogLevel } from "@/utils/debug";
import MenuGroupList from ".";

setDebugLogLevel(0);
afterEach(leave);

test("the names of built-in categories change with the language", async () => {
  await enter();
  list({ gid: "a", category: "work" }, { gid: "b", archiveDate: Date.now() });
  for (const [name, archived] of [
    ["zh-cn", "已归档"],
    ["en", "Archived"],
  ] as const) {
    lang.change(name, { "chat.group.archived": archived });
    draw(
      <LangContext value={{ lang, langName: name }}>
        <MenuGroupList />
      </LangContext>,
    );
    expect(stage.textContent).toContain(archived);
  }
});

test("the order that was set on another device is applied, also if it arrives after the chats", async () => {
  const { config } = await enter();
  list({ gid: "a", category: "work" }, { gid: "b", category: "fun" }, { gid: "c" });
  draw(<MenuGroupList />);
  const headings = () => [...stage.querySelectorAll(".heading")].map((it) => it.textContent);
  expect(headings()).toHaveLength(3);
  // Sorted by these orders, "fun" comes first and "work" last.
  const categories = { fun: { order: 2e12 }, "": { order: 3e12 }, work: { order: 4e12 } };
  // Happens after drawing, so the new order can only arrive through the list's subscription to the
  // settings.
  config.applyServerCopy({ "ui.chat.groups.categories": categories });
  // A heading ends with the number of its chats. The title of the category in the middle doesn't
  // matter here.
  const arranged = ["fun (1)", expect.any(String), "work (1)"];
  await vi.waitFor(() => expect(headings()).toEqual(arranged));
});

test("the category of archived groups can be moved, too", async () => {
  const { config } = await enter();
  config.groupsCategories = { work: { order: 2e12 }, fun: { order: 3e12 } };
  const archived = { gid: "b", archiveDate: Date.now() };
  list({ gid: "a", category: "work" }, archived, { gid: "c", category: "fun" });
  const headings = () =>
    [...stage.querySelectorAll(".heading > .title")].map((it) => it.textContent);
  draw(<MenuGroupList />);
  expect(headings().slice(0, 2)).toEqual(["work (1)", "fun (1)"]);
  // The first two headings are "work" and "fun", so this is the archived one. The title has the
  // key handler, so it needs the focus.
  stage.querySelectorAll<HTMLElement>(".heading > .title")[2]?.focus();
  // ArrowUp is a step of -1: the category at place 2 takes place 1, and "fun" moves down to place
  // 2.
  await userEvent.keyboard("{Alt>}{ArrowUp}{/Alt}");
  // Removes the list, so that the next one has to read the saved order.
  draw(null);
  draw(<MenuGroupList />);
  expect([headings()[0], headings()[2]]).toEqual(["work (1)", "fun (1)"]);
});

test("the category of the open chat is expanded, also if the chats arrive after the login", async () => {
  const { config } = await enter();
  config.groupsCategories = { "": { order: 1 }, work: { order: 2e12 } };
  await openRoute("#/chats/groups/g");
  draw(<MenuGroupList activeChatId="g" />);
  // The list renders nothing until groups are loaded.
  expect(stage.textContent).toBe("");
  list({ gid: "g" });
  // Nobody clicks the heading: `startsOpen` expands the category because it contains the active
  // chat.
  await vi.waitFor(() => expect(stage.querySelector("[data-gid=g]")).not.toBeNull());
});
