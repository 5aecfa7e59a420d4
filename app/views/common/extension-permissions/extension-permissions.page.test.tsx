import reference from "@root/build-in/api.json";
import { draw, stage } from "@tests/stage";
import { beforeAll, expect, test } from "vitest";
import { lang } from "@/core/lang";
import { registerExtensionAPI } from "@/exts/extension-api";
import { zhCN } from "@/lang/zh-cn";
import ExtensionPermissions from ".";

beforeAll(() => {
  lang.change("zh-cn", zhCN);
  registerExtensionAPI([
    { name: "ext.onAttach@L0" },
    { name: "im.getChat@L3" },
    { name: "im.sendTextMessage@L4" },
    { name: "members@L3" },
    { name: "members.getMember@L3" },
    { name: "utils.color@L5" },
    { name: "utils" },
  ]);
});

test.each([
  [["im"], ["读取聊天的信息 (im.getChat)", "以你的名义发送消息 (im.sendTextMessage)"]],
  [
    ["@L4", "-im.sendTextMessage"],
    ["读取聊天的信息 (im.getChat)", "members"],
  ],
  [["utils.color", "utils"], ["utils"]],
  [["ext.onAttach", "unknown"], []],
])("the permissions %j are described, each once", (permissions, lines) => {
  draw(<ExtensionPermissions permissions={permissions} />);
  const items = [...stage.querySelectorAll("li")].map((item) => item.textContent?.trim());
  expect(items).toEqual(lines);
});

test("all permissions up to level 4 have a description", () => {
  const names = reference.list
    .filter(({ level }) => level >= 1 && level <= 4)
    .map(({ module, name }) => `${module}.${name}`.replace(/^vext\./, ""));
  expect(names.length).toBeGreaterThan(50);
  expect(names.filter((name) => !lang.string(`extApi.${name}`, ""))).toEqual([]);
});
