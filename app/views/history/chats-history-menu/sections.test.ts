/*
 * Checks which sections and rows the history menu lists for a given scope, hits and set of open
 * sections. The function show turns the result into short texts, so that each case is one readable
 * row of a table. A second table checks how a gid is assigned to its section.
 */
import { expect, test } from "vitest";
import {
  arrangeSections,
  findSectionOf,
  type SearchScope,
  type SectionName,
  type SectionsQuery,
} from "./sections";

const CHATS = {
  groups: [{ gid: "old", mergedChats: ["merged"] }, { gid: "new" }],
  contacts: [{ gid: "1&2" }, { gid: "1&3" }],
  others: [{ gid: "notification" }],
};

/** Returns a text such as "groups: old (2), new". */
function show(query: Omit<SectionsQuery, "listChats">): string[] {
  return arrangeSections({ ...query, listChats: (name) => CHATS[name] }).map(
    ({ name, isOpen, rows }) =>
      isOpen
        ? `${name}: ${rows.map(({ gid, count }) => (count ? `${gid} (${count})` : gid)).join(", ")}`
        : name,
  );
}

/**
 * The group "merged" has no row of its own: its 3 results are added to the 7 of "old", which gives
 * 10.
 */
const HITS = { merged: 3, old: 7, "1&3": 1 };

test.each<[string, SearchScope, Record<string, number>, SectionName[], string[]]>([
  ["without a search", "choosed", {}, ["groups"], ["groups: old, new", "contacts", "others"]],
  ["all chats, before a search has found anything", "", {}, ["contacts"], ["contacts: 1&2, 1&3"]],
  ["all chats", "", HITS, [], ["groups: old (10)", "contacts: 1&3 (1)"]],
  ["one type of chats", "groups", HITS, ["groups"], ["groups: old (10)"]],
  ["one type of chats, collapsed", "contacts", HITS, ["groups"], ["contacts"]],
  [
    "one chat",
    "choosed",
    { merged: 3 },
    ["groups"],
    ["groups: old (3), new", "contacts", "others"],
  ],
])("%s", (_, scope, hits, open, expected) => {
  // Without entries the map has a size of 0, which counts as no search, so chats without results
  // stay listed.
  const query = { scope, hits: new Map(Object.entries(hits)), open: new Set(open) };
  expect(show(query)).toEqual(expected);
});

test.each([
  ["", "groups"],
  ["7c6d", "groups"],
  ["1&2", "contacts"],
  ["1&kanvo", "others"],
])("the chat %o is in the section %s", (gid, section) => expect(findSectionOf(gid)).toBe(section));
