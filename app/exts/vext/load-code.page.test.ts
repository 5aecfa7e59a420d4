import "@/platform/testing/bridge";
import { afterEach, expect, test, vi } from "vitest";
import { createUser, setCurrentUser } from "@/core/profile";
import { registerExtensionAPI } from "@/exts/extension-api";
import { connectTestExtensions } from "@/exts/testing/connect";
import { files } from "@/platform/testing/bridge";
import { evalCodeFromFile, readCodeAhead } from ".";

const failures = vi.spyOn(console, "error").mockReturnValue();
const addExtension = connectTestExtensions();
registerExtensionAPI([
  { name: "window.window@L6", moduleName: "window", data: window },
  { name: "window.document@L6", data: document },
  { name: "im.getChat@L3", func: (id: string) => `chat ${id}` },
]);
setCurrentUser(createUser({ server: "https://a.b", account: "mia" })).permissions = ["@L6"];
addExtension("tickets", { usesPermissions: ["im"] });
addExtension("views", { usesPermissions: ["window"] });

const path = "/vexts/my tickets/index.js";
const save = (code: string) => files.set(path, new TextEncoder().encode(code));

function run(code: string, extension = "tickets"): unknown {
  save(code);
  return evalCodeFromFile(extension, path);
}

afterEach(() => failures.mockClear());

test.each<[string, string, unknown]>([
  [
    "hidden names",
    "[typeof performance, typeof localAPI, typeof process]",
    Array(3).fill("undefined"),
  ],
  ["an empty document", "[document.body, window.document]", [undefined, undefined]],
  ["its own global object", "[this, self, global].every((it) => it === globalThis)", true],
  ["names that it adds there", "(global.added = 5, added)", 5],
  ["the language", "[globalThis.Map === Map, new Map([[1, NaN]]).size]", [true, 1]],
  ["no page in its functions", "(function () { return this; })()", undefined],
  ["the API", "[Vext.im.getChat(1), vext.call('im.getChat', 2)]", ["chat 1", "chat 2"]],
  ["modules", "require('vext/im/getChat')", "chat undefined"],
])("code sees %s", (_, expression, value) => {
  expect(run(`module.exports = ${expression}; // end`)).toEqual(value);
  expect("added" in window).toBe(false);
});

test("code may declare names of its surroundings, and exports by name", () => {
  expect(run("const self = 1, document = 2; exports.sum = self + document;")).toEqual({ sum: 3 });
});

test("only permissions open the page", () => {
  expect(run("module.exports = [window, document, require('window')]", "views")).toEqual([
    window,
    document,
    window,
  ]);
  expect(() => run("require('window')")).toThrow("has not permission");
});

test("timers pass their arguments, and don't run texts", async () => {
  const result = run(`module.exports = new Promise((resolve) => {
    global.setTimeout(function (word) { resolve([this, word]); }, 0, "hi");
  })`);
  expect(await result).toEqual([undefined, "hi"]);
  expect(() => run("setTimeout('window.hit = true')")).toThrow(TypeError);
});

test.each([
  ["throws", "\n\nnull.x"],
  ["can't be read as code", "\n\nlet x = ;\n"],
  ["uses a name that nobody knows", "\n\nticketz.open()"],
])("the error of code that %s names file and line", (_, code) => {
  expect(() => run(code)).toThrow(
    expect.objectContaining({ stack: expect.stringContaining("/vexts/my%20tickets/index.js:3") }),
  );
  expect(failures).toHaveBeenCalledWith("eval failed", expect.any(Error));
});

test("a file that was read ahead is used once", async () => {
  save("module.exports = 1");
  await readCodeAhead([path, "/missing.js"]);
  expect([run("module.exports = 2"), run("module.exports = 3")]).toEqual([1, 3]);
  expect(() => evalCodeFromFile("tickets", "/missing.js")).toThrow(
    'Cannot load module from "/missing.js" for extension "tickets".',
  );
});
