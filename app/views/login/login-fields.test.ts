import { expect, test } from "vitest";
import { readLoginDefaults } from "./login-defaults";
import {
  changeAccount,
  changePassword,
  changeServer,
  createStartFields,
  fillIn,
  type LoginFields,
  type LoginSwitch,
  logsInByItself,
  type Opening,
  type SavedAccount,
  turnSwitch,
} from "./login-fields";

const KEY = "%%%PWD_FLAG%%% 0123456789abcdef0123456789abcdef";
const TOKEN = `%%%TOKEN_FLAG%%% ${"a1".repeat(32)}`;

const mia: SavedAccount = {
  serverUrl: "https://chat.example:11443/",
  account: "mia",
  authKey: KEY,
  rememberMe: true,
  autoLogin: true,
  ldap: false,
};
const tom: SavedAccount = { ...mia, account: "tom", authKey: TOKEN, autoLogin: false };

/** Server, account, password and active switches of the form. */
const look = (fields: LoginFields) => [
  fields.serverUrl,
  fields.account,
  fields.password,
  ...(["rememberMe", "autoLogin", "ldap"] as const).filter((name) => fields[name]),
];

const remembered = "rememberMe";
const automatic = ["rememberMe", "autoLogin"];
const CHAT = "https://chat.example/";

test.each<[string, object, Partial<SavedAccount> | null, unknown[]]>([
  ["nobody known", {}, null, ["", "", "", remembered]],
  ["the last used account", {}, {}, [CHAT, "mia", KEY, ...automatic]],
  [
    "another account from the installation's settings",
    { server: "b.example", account: "tom", password: "x" },
    {},
    ["https://b.example/", "tom", "%%%PWD_FLAG%%% x", remembered],
  ],
  [
    "a password from the installation's settings for the last used account",
    { account: "mia", password: "x" },
    {},
    [CHAT, "mia", "%%%PWD_FLAG%%% x", ...automatic],
  ],
  [
    "a fixed server, for which no key is saved",
    { server: "b.example", lock: true },
    {},
    ["https://b.example/", "mia", "", ...automatic],
  ],
  [
    "a fixed server with another port, for which the saved key is valid",
    { server: "chat.example:81", lock: true },
    {},
    ["https://chat.example:81/", "mia", KEY, ...automatic],
  ],
  ["not remembered", {}, { rememberMe: false, autoLogin: false }, [CHAT, "mia", ""]],
  ["an LDAP login without a saved key", {}, { ldap: true, authKey: "" }, [CHAT, "mia", "", "ldap"]],
])("the initial values of the form: %s", (_, installed, saved, expected) => {
  const defaults = readLoginDefaults(installed, {});
  expect(look(createStartFields(defaults, saved && { ...mia, ...saved }))).toEqual(expected);
});

const type = (fields: LoginFields, ...addresses: string[]) =>
  addresses.reduce(changeServer, fields);

test("a saved key isn't used while another server is entered, but a typed password is", () => {
  const start = fillIn(mia);
  expect(type(start, "chat.exampl").password).toBe("");
  expect(type(start, "chat.exampl", "HTTP://CHAT.example:81").password).toBe(KEY);
  const typed = changePassword(type(start, "b.example"), "secret");
  expect(type(typed, "chat.example").password).toBe("secret");
  expect(type(changePassword(start, ""), "b.example", "chat.example").password).toBe("");
});

test.each([
  ["a token is replaced by the saved key of the typed account", fillIn(tom), "mia ", KEY],
  ["a token is removed if the typed account is unknown", fillIn(tom), "mi", ""],
  [
    "a token is removed if the typed account belongs to another server",
    type(fillIn(tom), "b.example"),
    "mia",
    "",
  ],
  ["a password is kept", fillIn(mia), "tom", KEY],
])("after typing another account: %s", (_, fields, account, password) =>
  expect(changeAccount(fields, account, [mia, tom]).password).toBe(password),
);

test("a saved key is never sent to LDAP with another account", () => {
  const lea = fillIn({ ...mia, account: "lea", authKey: "", ldap: true });
  expect(look(changeAccount(lea, "mia", [mia]))).toEqual([CHAT, "mia", KEY, ...automatic]);
  expect(look(changeAccount(lea, "mi", [mia]))).toEqual([CHAT, "mi", "", "ldap"]);
});

test.each<[LoginSwitch, boolean, LoginSwitch[], LoginSwitch[]]>([
  ["rememberMe", true, ["ldap"], ["rememberMe"]],
  ["rememberMe", false, ["rememberMe", "autoLogin"], []],
  ["autoLogin", true, ["ldap"], ["rememberMe", "autoLogin"]],
  ["autoLogin", false, ["rememberMe", "autoLogin"], ["rememberMe"]],
  ["ldap", true, ["rememberMe", "autoLogin"], ["ldap"]],
  ["ldap", false, ["ldap"], []],
])("%s turned %s, from %j to %j", (name, isOn, before, after) => {
  const on = (names: LoginSwitch[]) => ({
    rememberMe: names.includes("rememberMe"),
    autoLogin: names.includes("autoLogin"),
    ldap: names.includes("ldap"),
  });
  const turned = turnSwitch({ ...fillIn(mia), ...on(before) }, name, isOn);
  expect(turned).toMatchObject(on(after));
  // LDAP logins can't use a saved hash.
  expect(turned.password).toBe(turned.ldap ? "" : KEY);
});

test.each<[string, Partial<SavedAccount>, Partial<Opening>, boolean]>([
  ["if the user has chosen it", {}, {}, true],
  ["after a reload", { autoLogin: false }, { isReloaded: true }, true],
  ["without the setting and without a reload", { autoLogin: false }, {}, false],
  ["without a saved key", { rememberMe: false }, { isReloaded: true }, false],
  ["in a second window", {}, { isFirstWindow: false, isReloaded: true }, false],
])("whether the form logs in automatically: %s", (_, saved, opening, does) => {
  const usual = { isFirstWindow: true, isReloaded: false, isMeasuring: false };
  expect(logsInByItself(fillIn({ ...mia, ...saved }), { ...usual, ...opening })).toBe(does);
});
