import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { RawValues } from "@/core/db/entity";
import { enter, leave, list } from "@/core/im/testing/account";
import { getCurrentUser } from "@/core/profile";
import { setDebugLogLevel } from "@/utils/debug";
import { getGroupsChats } from ".";

setDebugLogLevel(0);
beforeEach(() => enter());
afterEach(leave);

const NOW = Date.now();

/** Returns each category as "id: gids", or a flat list as "gids". */
const shown = (): string[] =>
  getGroupsChats("default", "category").map((entry) =>
    "list" in entry ? `${entry.id}: ${entry.list.map(({ gid }) => gid)}` : entry.gid,
  );

test.each<[string, object, RawValues[], string[]]>([
  ["groups without categories are in a single list", {}, [{ gid: "a" }, { gid: "b" }], ["b", "a"]],
  [
    "archived and dismissed groups are last, even if they have a category",
    {},
    [
      { gid: "a", dismissDate: NOW, category: "work" },
      { gid: "b", archiveDate: NOW, category: "work" },
      { gid: "c", category: "work" },
      { gid: "d" },
    ],
    [": d", "work: c", "_archived: b", "_dismissed: a"],
  ],
  [
    "archived groups are also below new categories",
    { _dismissed: { order: 99_999_999_999_999 }, _archived: { order: 99_999_999_999_989 } },
    [
      { gid: "a", archiveDate: NOW },
      { gid: "b", category: "new" },
    ],
    ["new: b", "_archived: a", "_dismissed: "],
  ],
  [
    "categories that the user has moved keep their position",
    { _archived: { order: 2e12 }, work: { order: 3e12 } },
    [
      { gid: "a", archiveDate: NOW },
      { gid: "b", category: "work" },
    ],
    ["_archived: a", "work: b"],
  ],
  [
    "names of JavaScript's own members are allowed; equal positions are sorted by name, descending",
    { constructor: { order: 3e12 }, toString: { order: 3e12 }, empty: { order: 2e12 } },
    [
      { gid: "a", category: "constructor" },
      { gid: "b", category: "__proto__" },
    ],
    ["empty: ", "toString: ", "constructor: a", "__proto__: b"],
  ],
])("groups in categories: %s", (_, stored, chats, expected) => {
  const user = getCurrentUser();
  if (user) user.config.groupsCategories = { ...stored };
  list(...chats);
  shown();
  // The second call uses the categories that the first one has saved.
  expect(shown()).toEqual(expected);
});
