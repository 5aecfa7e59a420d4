import { expect, test } from "vitest";
import { readReference, searchItems, sortItems } from "./api-items";

const entry = (module: string, name: string, level?: number, more = {}) => ({
  ...{ module, name, title: `About ${name}`, ...more },
  ...(level !== undefined && { level }),
});

const file = {
  modules: [
    { name: "vext.ui", title: "Interface" },
    { name: "vext.im", title: "Chats" },
    { name: "vext.empty", title: "Nothing" },
  ],
  types: [
    entry("vext.im", "Chat", undefined, { properties: [] }),
    entry("vext.node.fs", "Stats"),
    entry("lodash", "Other"),
  ],
  list: [
    entry("vext.im", "sendText", 4, { signatures: [] }),
    entry("vext.im", "getChat", 3, { signatures: [] }),
    entry("vext.ui.dialog", "show", 4),
    entry("vext.ext", "getExtension", 0, { type: "var" }),
  ],
};

const { items, modules, levels } = readReference(file, new Set(["im.getchat", "ui"]));

test("entries get their kind, level and permission; those of other libraries are left out", () => {
  const facts = items.map(({ id, type, level, hasPermission }) =>
    [id, type, level, hasPermission].join(" "),
  );
  expect(facts).toEqual([
    "vext.im.Chat interface 0 true",
    "vext.node.fs.Stats module 0 true",
    "vext.im.sendText function 4 false",
    "vext.im.getChat function 3 true",
    "vext.ui.dialog.show object 4 true",
    "vext.ext.getExtension var 0 false",
  ]);
  expect(modules.map(({ path }) => path)).toEqual(["im"]);
  expect(levels).toEqual([0, 3, 4]);
  expect(readReference({}, new Set())).toMatchObject({ items: [], modules: [], levels: [0] });
});

test.each([
  ["CHAT", "Chat getChat"],
  ["@l3|4 about", "sendText getChat show"],
  ["[im|ui.dialog] s", "sendText show"],
  ["@lx", ""],
  ["  ", "Chat Stats sendText getChat show getExtension"],
])("the search %s", (text, names) => {
  expect(
    searchItems(items, text)
      .map(({ name }) => name)
      .join(" "),
  ).toBe(names);
});

test.each([
  ["level", false, "Chat Stats getExtension getChat sendText show"],
  ["level", true, "show sendText getChat getExtension Stats Chat"],
  ["name", false, "Chat getChat getExtension sendText show Stats"],
] as const)("sorted by %s, descending: %s", (key, isDescending, names) => {
  expect(
    sortItems(items, key, isDescending)
      .map(({ name }) => name)
      .join(" "),
  ).toBe(names);
});
