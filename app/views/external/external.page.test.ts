import "@/platform/testing/bridge";
import "@/core/chathistory-api/fill";
import "@/style/index.css";
import { beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { membersStore } from "@/core/members/members-store";
import { createUser, setCurrentUser } from "@/core/profile";
import { getAllAPINameList, getExtensionAPI } from "@/exts/extension-api";
import { getExtsRuntime } from "@/exts/exts-runtime";
import { loadExtensionAPIs, registerExtensionAPIs } from "@/exts/register-extension-api";
import { connectTestExtensions } from "@/exts/testing/connect";
import { evalCodeFromFile } from "@/exts/vext";
import { files } from "@/platform/testing/bridge";
import ".";

vi.spyOn(console, "log").mockReturnValue();

const addExtension = connectTestExtensions();
registerExtensionAPIs();
setCurrentUser(createUser({ server: "https://a.b", account: "mia" })).permissions = ["@L7"];

/** Runs the code of a package and returns its exports. */
async function run(usesPermissions: readonly string[], code: string): Promise<unknown> {
  addExtension("tickets", { usesPermissions });
  const extension = getExtsRuntime()?.exts.getExt("tickets");
  if (extension) await loadExtensionAPIs(extension);
  files.set("/index.js", new TextEncoder().encode(code));
  return evalCodeFromFile("tickets", "/index.js");
}

beforeEach(() => localStorage.clear());

test("an extension only loads the modules that it may use", async () => {
  const code = "module.exports = require('utils/color').hslToRgb({ h: 0 })";
  expect(await run(["im", "utils.color"], code)).toMatchObject({ r: 255 });
  expect(externalViews).toEqual({});
  expect(getExtensionAPI("nodeModules.react")?.data).toBeUndefined();
});

test("an extension can show a view with hooks and views of the client in a dialog", async () => {
  await run(
    ["@L6"],
    `const { createElement: draw, useEffect, useState } = require("react");
    const { jsx } = require("react/jsx-runtime");
    const { StatusDot } = require("views/common");
    function Tickets() {
      const [count, setCount] = useState(1);
      const [title, setTitle] = useState("");
      useEffect(() => setTitle(count + " tickets"), [count]);
      return draw("button", { onClick: () => setCount(count + 1) },
        title, jsx(StatusDot, { status: "online" }));
    }
    require("components/Modal").show({ title: "Board", content: draw(Tickets) });`,
  );
  const button = page.getByRole("button", { name: /tickets/ });
  await button.click();
  await expect.element(button).toHaveTextContent("2 tickets");
  expect(button.element().querySelector(".status-dot")).toBeTruthy();
});

test.each([
  [
    "a list",
    `"MemberList", { members: [tom], onItemClick: (...args) => seen.push(args.includes(tom)) }`,
  ],
  [
    "a tree",
    `"SelectPanel", {
      style: { position: "relative", height: 200 },
      listBuilder: () => ({ list: [{ title: "People", expand: true, list: [tom] }] }),
      onSelectionsChange: (chosen) => seen.push(chosen.includes(tom)),
    }`,
  ],
])("%s of the client accepts proxies of records, and passes them to callbacks", async (_, view) => {
  membersStore.store([{ id: 2, account: "tom", realname: "Tom" }]);
  const seen = await run(
    ["@L6"],
    `const tom = Vext.members.getMember(2);
    const seen = [];
    const draw = (name, props) => require("react").createElement(require("views/common")[name], props);
    require("components/Modal").show({ id: "people", content: draw(${view}) });
    module.exports = seen;`,
  );
  await page.getByText("Tom").click();
  expect(seen).toEqual([true]);
});

test("all libraries and views are available, and have the documented type", async () => {
  await run(["@L7"], "");
  const entries = getAllAPINameList().map((name) => ({ name, ...getExtensionAPI(name) }));
  const late = entries.filter(({ name }) => /^(?:views|components|utils|nodeModules)\./.test(name));
  expect(late.filter(({ data }) => data === undefined)).toEqual([]);
  const isDrawn = (data: unknown) => typeof data === "function" || "$$typeof" in Object(data);
  const views = late.filter(({ name }) => name.startsWith("views."));
  expect(views.length).toBeGreaterThan(70);
  expect(views.filter(({ type, data }) => isDrawn(data) !== (type === "component"))).toEqual([]);

  // Extensions replace views by the names that they know.
  const wronglyNamed = views.filter(({ name, type }) => {
    const [, table = "", view = ""] = name.split(".");
    const own = Object(externalViews[table]?.[view]);
    return type === "component" && own.name !== name.replaceAll(".", "/");
  });
  expect(wronglyNamed).toEqual([]);
});

test.each([
  ["the package itself", "require('compare-versions')('1.10.0', '1.9.0')", 1],
  ["an export", "require('compare-versions').satisfies('1.10.0', '^1.9.0')", true],
  ["Markdown", "require('marked')('*a*').trim()", "<p><em>a</em></p>"],
  ["digests", "require('md5')('a')", "0cc175b9c0f1b6a831c399e269772661"],
  ["the document", "require('jquery')('body')[0] === document.body", true],
])("code calls %s", async (_, expression, value) => {
  expect(await run(["@L7"], `module.exports = ${expression}`)).toBe(value);
});

test("extensions can't access accounts or the data of other extensions in the storage", async () => {
  const hidden = [
    "USER::mia@a.b",
    "USER_LIST",
    "EXTENSION::tickets::config",
    "EXTENSIONS::database",
  ];
  for (const key of hidden) localStorage.setItem(key, "secret");
  localStorage.setItem("LANG_NAME", "en");
  const code = `const store = require("utils/store");
    module.exports = [store.storeGetAll(), store.getStoreItem("USER_LIST"), store.getStoreLength()];
    store.default.remove("USER_LIST");
    store.clearStore();`;
  expect(await run(["@L5"], code)).toEqual([{ LANG_NAME: "en" }, undefined, 1]);
  expect(Object.keys(localStorage).sort()).toEqual(hidden.toSorted());
  const write = run(["@L5"], "require('utils/store').setStoreItem('USER_LIST', {})");
  await expect(write).rejects.toThrow("can't change");
});
