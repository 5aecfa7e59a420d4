import { beforeEach, describe, expect, test, vi } from "vitest";
import store from "@/utils/store";
import { getAllLocalConfig, getLocalConfig, removeLocalConfig, setLocalConfig } from ".";

beforeEach(() => localStorage.clear());

describe("local storage", () => {
  test.each<[unknown, unknown]>([
    ["abc", "abc"],
    ["123", 123],
    ["true", true],
    [{ a: [1] }, { a: [1] }],
    ["null", "default"],
    [null, "default"],
    [undefined, "default"],
  ])("%j is read as %j", (value, expected) => {
    store.set("key", value);
    expect(store.get("key", "default")).toEqual(expected);
  });

  test("returns all values by key", () => {
    store.set("a", 1);
    store.set("b", "text");
    expect(store.all()).toEqual({ a: 1, b: "text" });
  });
});

describe("settings of this computer", () => {
  test("changing a value keeps the others", () => {
    setLocalConfig("width", 190);
    setLocalConfig({ "local.ui.zoomFactor": 1.2, sendCurrentFilesByP2p: false });
    expect(getAllLocalConfig()).toMatchObject({ width: 190, "local.ui.zoomFactor": 1.2 });
    expect(getLocalConfig("sendCurrentFilesByP2p")).toBeUndefined();
    removeLocalConfig("width");
    expect(getAllLocalConfig()).not.toHaveProperty("width");
  });

  test("removing a missing key writes nothing", () => {
    removeLocalConfig("width");
    expect(localStorage.getItem("LOCAL_SETTINGS")).toBeNull();
  });

  test.each(['{"width":', "[1]", "7"])("damaged settings (%s) are reset with a warning", (text) => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    localStorage.setItem("LOCAL_SETTINGS", text);
    setLocalConfig("width", 200);
    expect(getAllLocalConfig()).toEqual({ width: 200 });
    expect(warn).toHaveBeenCalled();
    warn.mockRestore();
  });
});
