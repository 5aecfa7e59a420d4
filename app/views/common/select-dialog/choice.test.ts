import { expect, test } from "vitest";
import { Chat } from "@/core/im/chat";
import {
  type Choice,
  isGroupChosen,
  keyOf,
  type SelectEntry,
  toChoice,
  toggleEntry,
  toggleGroup,
} from "./choice";

const [a, b, c] = ["a", "b", "c"].map((id) => ({ id, title: id })) as [
  SelectEntry,
  SelectEntry,
  SelectEntry,
];
const chat = new Chat({ gid: "g", type: "group" });
const inner = { type: "group", title: "Inner", list: [c, chat] };
const root = { root: true, list: [a, inner, b] };

const keys = (choice: Choice) => [...choice.values()].map(keyOf);
const choose = (choice: Choice, ...entries: readonly SelectEntry[]) =>
  entries.reduce(toggleEntry, choice);

test("entries stay in the order of selection, and one that is selected again comes last", () => {
  expect(keys(choose(toChoice([c]), b, a, b, b))).toEqual(["c", "a", "b"]);
  expect(keys(toChoice({ b, a }))).toEqual(["b", "a"]);
});

test("selecting a group adds all of its entries after those already selected", () => {
  const all = toggleGroup(choose(toChoice([]), b), root);
  expect(keys(all)).toEqual(["b", "a", "c", "g"]);
  expect(isGroupChosen(all, inner)).toBe(true);
  expect(isGroupChosen(choose(all, chat), inner)).toBe(false);
  expect(keys(toggleGroup(all, inner))).toEqual(["b", "a"]);
});
