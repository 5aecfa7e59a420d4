import { afterEach, expect, test, vi } from "vitest";
import { CodedError } from "./coded-error";
import { styledLine } from "./console-style";
import * as debug from "./debug";
import { maskSecrets } from "./mask-secrets";

afterEach(() => {
  debug.setDebugLogLevel();
});

test.each([
  [0, []],
  [2, ["DEBUG", "DEBUG_E", "DEBUG_W"]],
  [4, ["DEBUG", "DEBUG_E", "DEBUG_I", "DEBUG_V", "DEBUG_W"]],
])("level %i results in %j", (level, expected) => {
  debug.setDebugLogLevel(level);
  const flags = Object.entries(debug).filter(([name, value]) => /^DEBUG/.test(name) && value);
  expect(flags.map(([name]) => name).sort()).toEqual(expected);
});

test("texts and their styles are combined to one console line", () => {
  const base = "padding: 0 4px; border: 1px solid transparent;";
  expect(
    styledLine(["100%", "bold", 3, "", "raw", ["muted", "top: 0"], "end", { width: 1 }, "."]),
  ).toEqual([
    "%c100%%%c3%craw%cend.",
    `${base}font-weight: bold;`,
    base,
    `${base}color: #aaa;top: 0`,
    `${base}width: 1;`,
  ]);
});

const HIDDEN = "s3cr3t";

test.each<[string, unknown, string]>([
  [
    "an address",
    `https://a.b/x?id=1&token=${HIDDEN}&v=2#sid`,
    "https://a.b/x?id=1&token=***&v=2#sid",
  ],
  ["a download address", `http://a/f?gid=2&sid=${HIDDEN}`, "http://a/f?gid=2&sid=***"],
  ["a name and password in an address", `http://li:${HIDDEN}@a.b/`, "http://li:***@a.b/"],
  [
    "an encoded address",
    `openUrl/a%3Ftoken%3D${HIDDEN}%26b%3D1`,
    "openUrl/a%3Ftoken%3D***%26b%3D1",
  ],
  [
    "an address in path form",
    `http://a/im-authorize-li-${HIDDEN}-x.html`,
    "http://a/im-authorize-***",
  ],
  [
    "the address of an office document",
    `open("http://a/integration-wopi-7-srv-http-a-80-${HIDDEN}-ro.html")`,
    'open("http://a/integration-wopi-***")',
  ],
  ["a cookie", `sid-12=${HIDDEN}; path=/`, "sid-12=***; path=/"],
  ["a stored key", `%%%PWD_FLAG%%% ${HIDDEN}`, "%%%PWD_FLAG%%% ***"],
  ["a header", `Authorization: Basic ${HIDDEN}`, "Authorization: Basic ***"],
])("masks the secret in %s", (_, text, expected) => expect(maskSecrets(text)).toBe(expected));

test.each<[string, unknown]>([
  ["the login request", { method: "userlogin", params: ["", "li", HIDDEN, { status: "online" }] }],
  ["the same as text", `{"method":"sysgetserverinfo","params":["","li","${HIDDEN}",""]}`],
  ["the session id", { method: "sysSessionID", data: HIDDEN }],
  ["a user in an error", new CodedError("X", "m", { user: { account: "li", authKey: HIDDEN } })],
  ["an error's message", new Error(`GET /?token=${HIDDEN} failed`)],
  ["headers in a list", [{ headers: { Authorization: HIDDEN } }]],
])("masks the secret in %s", (_, value) => {
  const masked = JSON.stringify(maskSecrets(value));
  expect(masked).toContain("***");
  expect(masked).not.toContain(HIDDEN);
});

test("texts and objects without secrets aren't changed, also with circular references", () => {
  const record = { method: "userchange", hasToken: true, tokenAuthWindow: 20, token: "" };
  expect(maskSecrets(record)).toBe(record);
  const circle: Record<string, unknown> = { password: HIDDEN };
  circle.self = circle;
  expect(maskSecrets(circle)).toEqual({ password: "***", self: "…" });
});

test("the start message contains the version, but no secrets", async () => {
  vi.stubEnv("HOT", "");
  vi.stubEnv("BROWSER_URL_PARAMS", `a=1&token=${HIDDEN}`);
  vi.stubEnv("DEV_TOOLS", undefined);
  const table = vi.spyOn(console, "table").mockImplementation(() => {});
  vi.spyOn(console, "groupCollapsed").mockImplementation(() => {});
  await import("./log");
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  const rows = table.mock.calls[0]?.[0];
  expect(rows).toMatchObject({ "env.HOT": "", "env.BROWSER_URL_PARAMS": "a=1&token=***" });
  expect(rows).not.toHaveProperty("env.DEV_TOOLS");
});
