import { expect, test } from "vitest";
import { readLoginDefaults } from "./login-defaults";

const PASSWORD = "%%%PWD_FLAG%%% ";
const TOKEN = "%%%TOKEN_FLAG%%% ";

const nothing = {
  server: "",
  account: "",
  authKey: "",
  hasPassword: false,
  rememberMe: true,
  autoLogin: false,
  ldap: false,
  lockServer: false,
};

test.each<[string, object | null, Record<string, string>, Partial<typeof nothing>]>([
  ["nothing", null, { ENTRY: "main" }, {}],
  [
    "the installation's, also as numbers",
    { server: "chat.example", account: 10086, password: "a", autoLogin: true, lock: true },
    {},
    {
      server: "chat.example",
      account: "10086",
      authKey: `${PASSWORD}a`,
      hasPassword: true,
      autoLogin: true,
      lockServer: true,
    },
  ],
  [
    "the page's over the installation's, texts as they are written",
    { account: "mia", password: "a", rememberMe: true },
    { account: "007", password: "1e5", rememberMe: "false", ldap: "1" },
    { account: "007", authKey: `${PASSWORD}1e5`, hasPassword: true, rememberMe: false, ldap: true },
  ],
  ["a quoted text", null, { account: '"mia"' }, { account: "mia" }],
  ["a token", null, { token: "123" }, { authKey: `${TOKEN}123` }],
  ["a lock without a server", { lock: true }, {}, {}],
])("%s", (_, installed, params, expected) =>
  expect(readLoginDefaults(installed, params)).toEqual({ ...nothing, ...expected }),
);
