/*
 * Runs getCategorizedExts over four fixed apps with no, a list and an object configuration, and
 * compares each category as one string: its name, then its apps.
 */
import { expect, test } from "vitest";
import "@/platform/testing/bridge";
import type { AppExtension } from "@/exts/app-extension";
import { getCategorizedExts } from "./categories";

/**
 * "notes" has no category and so lands in "others". "buildIn" is a built-in category, while
 * "tools" and "travel" are known only when configured.
 */
const apps = [
  { name: "mail", category: "tools" },
  { name: "notes", category: undefined },
  { name: "home", category: "buildIn" },
  { name: "maps", category: "travel" },
] as AppExtension[];

test.each([
  ["none", false, ["buildIn home", "others notes", "tools mail", "travel maps"]],
  [
    "a list",
    [{ name: "travel" }, { name: "empty" }],
    ["travel maps", "buildIn home", "others mail notes"],
  ],
  [
    "an object",
    { travel: { order: 9 }, x: { name: "tools", order: 3 }, buildIn: { order: 5 } },
    ["tools mail", "buildIn home", "travel maps", "others notes"],
  ],
])("categories of apps with %s configured", (_, configured, expected) => {
  const categories = getCategorizedExts(apps, configured);
  expect(
    categories.map(({ name, list }) => [name, ...list.map((app) => app.name)].join(" ")),
  ).toEqual(expected);
});
