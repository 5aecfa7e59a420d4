/*
 * Checks the desktop platform against an in-memory bridge: how dotted paths are looked up and
 * called, how account paths are escaped, and how languages and the installation's configuration
 * are handled. The order at the top matters, because the settings are read while the modules load,
 * so the folder and its configuration file must exist by then. Tests share one set of files and
 * one bridge, and the later ones overwrite the configuration file with their own contents.
 */
import { expect, test } from "vitest";
import { bridge, files } from "./testing/bridge";

const folder = "/opt/tavrix/build-in";

const writeConfig = (content: object | string): void => {
  const text = typeof content === "string" ? content : JSON.stringify(content);
  files.set(`${folder}/config.json`, new TextEncoder().encode(text));
};

// Null marks a folder. The parents are entered too, because reading a folder's names looks up the
// folder itself.
files.set("/opt", null).set("/opt/tavrix", null).set(folder, null);
writeConfig({
  system: { permissions: ["all"], "localExtensions.enabled": true, specialVersion: "x" },
  ui: { "app.name": "Ours" },
});
// Imported after the bridge and the configuration file have been set up.
const { platform, platformCall, platformHas } = await import("./index");
/**
 * A static import would be hoisted above the calls that write the configuration file, so this has
 * to be a dynamic one.
 */
const { default: config } = await import("@/config");
const { fs } = platform.modules;

test("settings of the installation apply from the start, except for permissions of extensions", () => {
  expect(config.system.specialVersion).toBe("x");
  expect(config.system.permissions).toBeNull();
  expect(config.system["localExtensions.enabled"]).toBe("debug");
  expect(Reflect.get(config.ui, "app.name")).toBe("Ours");
});

test.each([
  ["a value", "buildIn.buildInPath", folder],
  ["a value that is computed on access", "env.appPath", "/opt/tavrix"],
  ["the rest of a path after a function is ignored", "fs.readJson.anything", fs.readJson],
  ["a missing module", "elsewhere.member", undefined],
  ["a missing member", "fs.elsewhere", undefined],
  ["a member that every object inherits", "env.constructor", undefined],
  ["a way to the prototype", "env.__proto__.constructor", undefined],
  ["a list of keys", ["env", "os"], "linux"],
])("a path only leads to own members: %s", (_, path, member) => {
  expect(platform.access(path as string)).toBe(member);
  expect(platformHas(path)).toBe(member !== undefined);
});

test("operations can be passed on as plain functions", async () => {
  // Without a third argument the file goes into "images"; the escaping test below names that
  // folder itself.
  expect(platformCall("os.createUserDataPath", "mia@host", "a.png")).toBe(
    "/home/user/userData/users/mia@host/images/a.png",
  );
  // A path that leads to a plain value gives that value instead of failing because it can't be
  // called.
  expect(platformCall("buildIn.buildInPath")).toBe(folder);
});

// The percent sign of "100%.png" stays, but the one in "..%2Fx" becomes "%25". Otherwise that name
// would share a path with "../x", whose slash is written as "%2F".
test.each([
  ["an ordinary name", "a-1_b.tar.gz", "a-1_b.tar.gz"],
  ["no name", "", ""],
  ["a name with a percent sign", "100%.png", "100%.png"],
  ["the parent folder", "..", "%2E%2E"],
  ["a path to another folder", "../../.config/autostart/x", "..%2F..%2F.config%2Fautostart%2Fx"],
  ["a name that is already escaped", "..%2Fx", "..%252Fx"],
  ["a backslash", "..\\x", "..%5Cx"],
  ["control characters", "a\0b\nc", "a%00b%0Ac"],
])("each part of an account becomes a single safe folder name: %s", (_, name, written) => {
  const path = platformCall("os.createUserDataPath", "mia", name, "images");
  expect(path).toBe(localAPI.pathJoin("/home/user/userData/users/mia/images", written));
});

// A bare "zh" gets English, as do languages without texts; only a known region selects one of the
// Chinese variants.
test.each([
  ["", "en"],
  ["zh-CN", "zh-cn"],
  ["zh-HK", "zh-tw"],
  ["zh", "en"],
  ["en-GB", "en"],
  ["ja-JP", "en"],
  ["vi", "vi"],
])("the system's language %j is shown as %s", async (locale, name) => {
  const { matchLanguage } = await import("./desktop/language");
  expect(matchLanguage(locale, config.lang)).toBe(name);
});

test("after a change of language, the main process gets the texts that it shows", () => {
  const told: unknown[] = [];
  // The assignment reaches the object behind the proxy and stays in place for the tests that
  // follow.
  Object.assign(bridge.tavoAPI, { changeLang: async (...args: unknown[]) => told.push(args) });
  const texts = { "app.title": "T", "chat.send": "S", "menu.copy": "C" };
  platformCall("language.handleLangChange", "ja", texts);
  // "chat.send" is held back, and the window's name from the page environment comes first.
  expect(told).toEqual([["main-1", "ja", { "app.title": "T", "menu.copy": "C" }]]);
});

test.each([
  ["is removed after it was used", { account: "mia" }, { other: 1 }],
  [
    "is kept if it is locked",
    { account: "mia", lock: true },
    { other: 1, defaultUser: { lock: true } },
  ],
])("the installation's default user %s", async (_, defaultUser, ui) => {
  writeConfig({ system: { a: 1 }, ui: { other: 1, defaultUser } });
  await platformCall("buildIn.removeDefaultUser");
  expect(platformCall("buildIn.getBuildInConfig")).toMatchObject({ system: { a: 1 }, ui });
});

test("an invalid file of the installation is ignored", async () => {
  // A lone brace isn't valid JSON, and both readers answer with null instead of throwing.
  writeConfig("{");
  expect(platformCall("buildIn.getBuildInConfig")).toBeNull();
  expect(await platformCall("buildIn.getBuildInExtensions")).toBeNull();
});
