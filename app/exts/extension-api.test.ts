import { expect, test } from "vitest";
import {
  getExtensionAPI,
  getExtensionAPIByModule,
  getExtensionAPINameList,
  getExtensionAPINameSetByPermissions,
  registerExtensionAPI,
} from "./extension-api";

let language = "en";
registerExtensionAPI([
  { name: "ext.own@L0", type: "host" },
  { name: "user.get@1", moduleName: true },
  { name: "members.get", level: "L3" },
  { name: "membership.get", level: 3 },
  { name: "im.send@L4", func: () => "sent", funcParams: "id:number, text!=hi, rest:...string[]" },
  {
    name: "env.lang@L5",
    get data() {
      return language;
    },
  },
  { name: "unleveled" },
]);

test.each([
  ["@L3", "ext.own user.get members.get membership.get"],
  ["@l4!", "im.send"],
  ["@Lx", ""],
  ["members", "members.get"],
  ["im.send", "im.send"],
])("the pattern %s", (pattern, names) => {
  expect(getExtensionAPINameList(pattern).join(" ")).toBe(names);
});

test.each<[string, readonly string[] | null, boolean, string]>([
  ["a level without one module", ["@L3", " -members"], true, "ext.own user.get membership.get"],
  ["a removal that comes first", ["-@L3!", "@L4"], true, "ext.own user.get im.send"],
  ["no list", null, true, "ext.own"],
  ["no list, without the names that everybody has", null, false, ""],
])("%s", (_, permissions, withL0, names) => {
  expect([...getExtensionAPINameSetByPermissions(permissions, withL0)].join(" ")).toBe(names);
});

test("an entry reads its value anew and describes its parameters", () => {
  language = "ja";
  expect(getExtensionAPI("env.lang")).toMatchObject({ type: "data", level: 5, data: "ja" });
  expect(getExtensionAPI("im.send")?.funcParams).toEqual([
    { name: "id", type: "number" },
    { name: "text", type: "any", required: true, defaultValue: "~hi" },
    { name: "rest", type: "array", arrayType: { type: "...string" }, required: false },
  ]);
});

test("a name is taken only once; a taken module name leaves the entry without one", () => {
  expect(() => registerExtensionAPI({ name: "env.lang" })).toThrow(
    'named "env.lang" already exists',
  );
  const second = { name: "other.get", moduleName: "get" };
  expect(() => registerExtensionAPI(second)).toThrow('a module named "get" already exists');
  expect(getExtensionAPIByModule("get")?.name).toBe("user.get");
  expect(getExtensionAPI("other.get")?.moduleName).toBeUndefined();
});
