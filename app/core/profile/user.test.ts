import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { events } from "@/core/events";
import { md5 } from "@/utils/md5";
import { createUser } from "./index";
import { AUTH_PASSWORD_FLAG, AUTH_TOKEN_FLAG, User } from "./user";
import { forgetSavedKey, getAllUsersFromStore, getUserFromStore } from "./user-store";

const HOUR = 3_600_000;
const digest = md5("tavrix");
const token = "a1".repeat(32);

beforeEach(() => {
  vi.useFakeTimers({ now: new Date("2026-03-02T10:00:07Z") });
  const items = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => items.set(key, value),
    removeItem: (key: string) => items.delete(key),
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function create(authKey: string, fields: object = {}): User {
  const user = new User({ account: "mia", server: "https://host:11443/", ...fields });
  user.authKey = authKey;
  return user;
}

const proof = (text: string) => text + md5(text);
const window = Math.round(new Date("2026-03-02T10:00:07Z").getTime() / 20_000);

test.each([
  ["a password", "tavrix", AUTH_PASSWORD_FLAG + digest, digest],
  ["its digest", digest, AUTH_PASSWORD_FLAG + digest, digest],
  ["a hashed password", AUTH_PASSWORD_FLAG + digest, AUTH_PASSWORD_FLAG + digest, digest],
  [
    "a plain password with the password prefix",
    `${AUTH_PASSWORD_FLAG}tavrix`,
    AUTH_PASSWORD_FLAG + digest,
    digest,
  ],
  [
    "32 characters",
    "correct horse battery staple ...",
    undefined,
    md5("correct horse battery staple ..."),
  ],
  [
    "64 characters",
    "correct horse ".repeat(5).slice(0, 64),
    undefined,
    md5("correct horse ".repeat(5).slice(0, 64)),
  ],
  ["a token", token, AUTH_TOKEN_FLAG + token, proof(md5(`mia${token}${window}`))],
  [
    "a short token",
    `${AUTH_TOKEN_FLAG}${digest}xyz`,
    `${AUTH_TOKEN_FLAG}${digest}xyz`,
    proof(digest),
  ],
])("%s is stored and sent", (_, typed, stored, sent) => {
  const user = create(typed);
  expect(user.authKey).toBe(stored ?? AUTH_PASSWORD_FLAG + sent);
  expect(user.authKeyForServer).toBe(sent);
});

test("the password for LDAP is sent as typed and never saved", () => {
  for (const typed of ["salt&pepper", `${AUTH_PASSWORD_FLAG}salt&pepper`]) {
    const user = create(typed, { ldap: true, rememberMe: true });
    expect(user.authKeyForServer).toBe("salt&pepper");
    user.save();
    vi.runAllTimers();
    expect(localStorage.getItem("USER::mia@host__11443")).not.toContain("pepper");
  }
});

test("an account that can't be saved is reported once, until there is space again", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const heard = vi.fn();
  const id = events.on("user.save.fail", heard);
  const user = create("tavrix", { rememberMe: true });
  const write = vi.spyOn(localStorage, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  for (const _ of [1, 2]) user.saveNow();
  expect(heard.mock.calls).toEqual([[user]]);
  write.mockRestore();
  user.saveNow();
  expect(localStorage.getItem("USER::mia@host__11443")).toContain("mia");
  events.off(id);
  vi.restoreAllMocks();
});

test("keys created from a token use the server's time", () => {
  const user = create(token);
  const key = user.authKeyForServer;
  user.serverTimeOffset = -HOUR;
  vi.setSystemTime(Date.now() + HOUR);
  expect(user.authKeyForServer).toBe(key);
});

test("the age of a token is counted from its creation, not from its last use", () => {
  const user = create(token);
  user.setAuthTokenConfig(60, 20);
  vi.setSystemTime(Date.now() + 39 * 24 * HOUR);
  user.authKey = AUTH_TOKEN_FLAG + token;
  user.setAuthToken(token);
  expect(user.isAuthTokenNeedRenew).toBe(false);
  vi.setSystemTime(Date.now() + 2 * 24 * HOUR);
  expect(user.isAuthTokenNeedRenew).toBe(true);
  user.setAuthToken(token, true);
  expect(user.isAuthTokenNeedRenew).toBe(false);
});

test("logging in with another spelling of the account finds the account and keeps its database open", () => {
  const user = create("tavrix", { account: "MIA@example.com" });
  const identify = user.keepIdentify();
  user.updateFromServer({ id: 7, account: "mia", status: "busy" });
  expect(user.identify).toBe(identify);
  expect(user.savedAs).toBe("mia@host__11443");
  expect(user.statusName).toBe("busy");
});

test("local data of an account is kept when the user logs in with another spelling", () => {
  const before = createUser({ server: "host", account: "mia", authKey: token, rememberMe: true });
  before.config.set("local.path", "/home/mia");
  vi.runAllTimers();
  const { generatedTimeOfToken } = before;

  const login = { server: "host", account: "MIA@example.com", authKey: "tavrix" };
  const user = createUser({ ...login, rememberMe: true });
  expect(user.config.get("local.path")).toBeUndefined();
  user.updateFromServer({ account: "mia" });
  expect(user.config.get("local.path")).toBe("/home/mia");
  expect(user.authKeyForServer).toBe(digest);
  user.save();
  vi.runAllTimers();
  const again = createUser({ server: "https://host/", account: "mia", authKey: token });
  expect(again.config.get("local.path")).toBe("/home/mia");
  expect(again.generatedTimeOfToken).toBeGreaterThan(generatedTimeOfToken);
});

test("the user is online after a login unless another status was selected", () => {
  const user = create("tavrix");
  user.beginLogin();
  user.endLogin(true);
  expect(user.statusName).toBe("logged");
  vi.advanceTimersByTime(1000);
  expect(user.statusName).toBe("online");
  user.markDisconnect();
  user.endLogin(false);
  expect(user.isVerified).toBe(true);
  user.endLogin(false, true);
  expect([user.isVerified, user.authKey]).toEqual([false, ""]);
  user.endLogin(true);
  user.status = "busy";
  vi.advanceTimersByTime(1000);
  expect(user.statusName).toBe("busy");
});

test("a refused saved key is deleted; a wrong password keeps the saved key", () => {
  const mia = createUser({ server: "host", account: "mia", authKey: token, rememberMe: true });
  mia.saveNow();
  const saved = () => getUserFromStore("mia@host__11443");
  forgetSavedKey("mia@host__11443", AUTH_PASSWORD_FLAG + digest);
  expect(saved()?.authKey).toBe(AUTH_TOKEN_FLAG + token);
  forgetSavedKey("mia@host__11443", AUTH_TOKEN_FLAG + token);
  expect(saved()).toMatchObject({ account: "mia", rememberMe: true });
  expect(saved()).not.toHaveProperty("authKey");
  // A change of the earlier login is saved late.
  mia.destroy();
  mia.saveNow();
  expect(saved()).not.toHaveProperty("authKey");
});

test("a late change of the previous account doesn't make it the default at the next start", () => {
  const [mia, tom] = ["mia", "tom"].map((account) => createUser({ server: "host", account }));
  mia?.saveNow();
  mia?.destroy();
  tom?.saveNow();
  mia?.saveNow();
  const [latest] = Object.entries(getAllUsersFromStore()).sort(([, a], [, b]) => b - a);
  expect(latest?.[0]).toBe(tom?.savedAs);
});

test.each([
  [undefined, 90],
  ["30", 30],
  [0, 0],
])("the time until a disbanded group is removed, for %j days", (dismissedGroupLife, days) => {
  expect(new User({ dismissedGroupLife }).dismissedGroupLife).toBe(days);
});

test("the first login of a day is reported once", () => {
  const user = create("tavrix", { signed: "2026-03-01T09:00:00Z" });
  const now = Date.now() / 1000;
  user.updateFromServer({ signed: now });
  expect(user.isFirstSignedToday).toBe(true);
  user.updateFromServer({ signed: now });
  expect(user.isFirstSignedToday).toBe(false);
});
