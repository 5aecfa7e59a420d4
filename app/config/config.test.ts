import { afterEach, expect, test } from "vitest";
import config, { getSpecialVersionName, updateConfig } from ".";

const original = structuredClone({ system: config.system, ui: config.ui });
afterEach(() => {
  updateConfig({ ...original, system: { ...original.system, specialVersion: undefined } });
});

test("an override replaces whole values by key", () => {
  updateConfig({ ui: { "page.start.size": 50, "chat.sendCode.langs": ["Go"] }, unknown: { a: 1 } });
  expect(config.ui).toEqual({
    ...original.ui,
    "page.start.size": 50,
    "chat.sendCode.langs": ["Go"],
  });
  expect(Object.keys(config)).toEqual(["system", "media", "ui", "pkg", "exts", "lang"]);
});

test("the name of a special edition comes from the installation, otherwise from the manifest", () => {
  expect(getSpecialVersionName()).toBe("");
  updateConfig({ system: { specialVersion: "X" } });
  expect(getSpecialVersionName()).toBe("X");
});
