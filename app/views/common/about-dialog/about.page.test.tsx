import { draw, stage } from "@tests/stage";
import { beforeAll, expect, test, vi } from "vitest";
import config from "@/config";
import type { Manifest } from "@/config/manifest";
import { lang } from "@/core/lang";
import { zhCN } from "@/lang/zh-cn";
import { bridge } from "@/platform/testing/bridge";
import About from "./about";
import BuildInfo, { describeBuild } from "./build-info";

beforeAll(() => lang.change("zh-cn", zhCN));

test.each([
  ["tavrix", "auto", true, false],
  ["other", "auto", true, true],
  ["other", false, false, false],
])("a build called %j with the powered-by line %j", (name, setting, hasCopyright, isPowered) => {
  Object.assign(config.pkg, { name });
  config.ui["app.showPoweredBy"] = setting;
  draw(<About />);
  const text = stage.textContent ?? "";
  expect([text.includes("©"), text.includes(zhCN["common.poweredBy"])]).toEqual([
    hasCopyright,
    isPowered,
  ]);
});

test.each<[Partial<Manifest>, string, string]>([
  [{}, "", "v9.0.debug  [debug]"],
  [{ displayVersion: "", version: "9.1.2", buildVersion: "" }, "", "v9.1.2  [debug]"],
  [{ distributeTime: "2026-03-01 09:05" }, "X", "v9.0 (202603010905).debug  for X [debug]"],
])("the version of %j", (changes, special, text) => {
  expect(describeBuild({ ...config.pkg, ...changes }, special)).toBe(text);
});

test("five quick clicks open the developer tools, four and a late one don't", () => {
  const open = vi.fn(async () => {});
  Object.assign(bridge.shellAPI.currentWindow, { openDevTools: open });
  const now = vi.spyOn(performance, "now");
  draw(<BuildInfo />);
  const clickAt = (...times: number[]) => {
    for (const time of times) {
      now.mockReturnValue(time);
      stage.querySelector("div")?.click();
    }
    return open.mock.calls.length;
  };
  expect(clickAt(1000, 1300, 1600, 1900, 2300)).toBe(0);
  expect(clickAt(2600, 2900, 3200, 3500)).toBe(1);
  now.mockRestore();
});
