/*
 * Checks that the category list shows the archived category in the current language, by drawing it
 * once per translation within a single login.
 */
import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { afterEach, expect, test } from "vitest";
import { enter, leave, list } from "@/core/im/testing/account";
import { lang } from "@/core/lang";
import { LangContext } from "@/core/lang/lang-context";
import { setDebugLogLevel } from "@/utils/debug";
import MenuGroupList from "./menu-group-list";

setDebugLogLevel(0);
afterEach(leave);

test("the built-in categories follow the language", async () => {
  await enter();
  // The archive date of "b" brings up the archived category.
  list({ gid: "a", category: "work" }, { gid: "b", archiveDate: Date.now() });
  for (const [name, archived] of [
    ["zh-cn", "已归档"],
    ["en", "Archived"],
  ] as const) {
    // Comes before drawing, because the list reads its categories when `langName` changes.
    lang.change(name, { "chat.group.archived": archived });
    draw(
      <LangContext value={{ lang, langName: name }}>
        <MenuGroupList />
      </LangContext>,
    );
    expect(stage.textContent).toContain(archived);
  }
});
