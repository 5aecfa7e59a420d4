/** Logging in, reconnecting and logging out. */
import { mkdtempSync, rmSync } from "node:fs";
import { createServer, connect as dial, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { digest } from "@dev-server/company/people";
import type { ServerOptions } from "@dev-server/options";
import { type DevServer, startDevServer } from "@dev-server/server";
import { ownAddress } from "@dev-server/testing/loopback";
import { Peer } from "@dev-server/testing/peer";
import { makeCertificate, trustIn } from "@dev-server/testing/tls";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import type { LoginInfo } from "@/core/profile";
import type { LoginMode } from "@/core/server";
import { type Application, startApplication, waitFor } from "./harness/application";
import { setClock } from "./harness/clock";
import { bundleForPage, loadIntoPage } from "./harness/modules";

/** In milliseconds, where a test loses a reply. Others have the usual time, also on busy machines. */
const SHORT_WAIT = 1500;

let home: string;
let certificate: Awaited<ReturnType<typeof makeCertificate>>;
let script: string;
let application: Application;
let page: Page;
let server: DevServer;

/** Everything that was written to the console, with the contents of objects. */
const written: Promise<unknown>[] = [];

async function startPage(): Promise<void> {
  await Promise.all([
    page.waitForEvent("load"),
    page.evaluate(() => shellAPI.currentWindow.reload()).catch(() => {}),
  ]);
  await loadIntoPage(page, script);
  await page.evaluate(() => testPage.ready);
}

async function startServer(options: Partial<ServerOptions> = {}): Promise<void> {
  await server?.stop();
  server = await startDevServer({ host: ownAddress, certificate, ...options });
}

const mia = (more: Partial<LoginInfo> = {}): LoginInfo => ({
  server: server.address,
  account: "mia",
  authKey: "tavrix",
  rememberMe: true,
  ...more,
});

const logIn = (info: LoginInfo, mode?: LoginMode, timeout?: number) =>
  page.evaluate(([given, ...rest]) => testPage.outcomeOf(testPage.login(given, ...rest)), [
    info,
    mode,
    timeout,
  ] as const);

/** Changes how long the client waits for replies. Returns the time until now. */
const setReplyTime = (time: number) =>
  page.evaluate((next) => {
    const { system } = testPage.config;
    const before = system["socket.timeout"];
    system["socket.timeout"] = next;
    return before;
  }, time);

const reconnect = () => page.evaluate(() => testPage.outcomeOf(testPage.reconnect()));

const told = () => page.evaluate(() => testPage.told.splice(0));

const statusName = () => page.evaluate(() => testPage.profile.user?.statusName);

/** The page saves an account a moment after a change. */
const whenSaved = () =>
  waitFor("the account to be saved", () =>
    page.evaluate(() => {
      const { user } = testPage.profile;
      const saved = user && testPage.getUserFromStore(user.identify);
      return saved && (!user.rememberMe || saved.authKey === user.authKey);
    }),
  );

async function loseLine(account = "mia"): Promise<void> {
  server.actions.cut(account);
  await waitFor("the client to notice", async () => (await statusName()) === "offline");
}

beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), "tavrix-home-"));
  certificate = await makeCertificate(ownAddress);
  await trustIn(home, certificate.authority);
  script = await bundleForPage("tests/e2e/harness/session-page.ts");
  application = await startApplication({
    env: { BROWSER_URL_PARAMS: "ENTRY=blank", HOME: home },
  });
  page = await application.page();
  page.on("console", (message) => {
    written.push(Promise.resolve(message.text()));
    for (const arg of message.args()) written.push(arg.jsonValue().catch(() => ""));
  });
  await loadIntoPage(page, script);
  await page.evaluate(() => testPage.ready);
});

beforeEach(async () => {
  await startServer();
  await told();
});

afterEach(() => {
  expect(server.control.wrong()).toEqual([]);
});

afterAll(async () => {
  await application?.stop();
  await server?.stop();
  rmSync(home, { recursive: true, force: true });
});

const directory = { account: "LEA@example.com", authKey: "salt&pepper", ldap: true };

test.each<[string, Partial<ServerOptions>, Partial<LoginInfo>, string]>([
  ["encrypted, as JSON", { cipher: true, scheme: false }, {}, "mia"],
  [
    "not encrypted, in the compact format",
    { cipher: false, scheme: true },
    { account: "a+b@firm.com" },
    "a+b@firm.com",
  ],
  ["encrypted, in the compact format, with LDAP", { cipher: true, scheme: true }, directory, "lea"],
])("users can log in and reconnect: %s", async (_, options, more, account) => {
  await startServer(options);
  for (const address of [server.secureAddress, server.address]) {
    expect(await logIn(mia({ ...more, server: address }))).toEqual({ account });
    await loseLine(account);
    expect(await reconnect()).toEqual({ account });
    expect(await told()).toContainEqual(["reconnect"]);
    expect(await page.evaluate(() => testPage.socket.isConnected)).toBe(true);
    const cookies = await page.context().cookies(address);
    expect(cookies.map(({ name }) => name)).toContain("sid");
  }
});

test("a back end on port 443 is found, also after a lost connection", async ({ skip }) => {
  const tunnel: Server = createServer((socket) => {
    const onward = dial(Number(new URL(server.secureAddress).port), ownAddress);
    for (const end of [socket, onward]) end.on("error", () => {});
    socket.pipe(onward).pipe(socket);
  });
  const isOpen = await new Promise((resolve) => {
    tunnel.once("error", () => resolve(false)).listen(443, ownAddress, () => resolve(true));
  });
  if (!isOpen) skip("This machine gives port 443 to nobody but its administrator.");
  try {
    const address = `${ownAddress}/demo`;
    expect(await logIn(mia({ server: address }))).toEqual({ account: "mia" });
    await loseLine();
    expect(await reconnect()).toEqual({ account: "mia" });
    const { identify, uploadUrl } = await page.evaluate(() => {
      const { user } = testPage.profile;
      return { identify: user?.identify, uploadUrl: user?.uploadUrl };
    });
    expect([identify, uploadUrl]).toEqual([
      `mia@${ownAddress}__443_demo`,
      `https://${ownAddress}:443/fileUpload`,
    ]);
  } finally {
    tunnel.close();
  }
});

test("a saved login works on a computer whose clock is an hour wrong", async () => {
  server.actions.shiftClock(3_600_000);
  expect(await logIn(mia())).toEqual({ account: "mia" });
  await whenSaved();
  await startPage();
  const saved = await page.evaluate(() => testPage.getLastUserFromStore());
  expect(saved).toMatchObject({ account: "mia", rememberMe: true });
  const { server: address = "", account = "", authKey = "" } = saved ?? {};
  expect(await logIn({ server: address, account, authKey, rememberMe: true })).toEqual({ account });
  await loseLine();
  expect(await reconnect()).toEqual({ account });
});

test("changing the clock while offline doesn't log out, and keeps the order of saved logins", async () => {
  await logIn(mia({ account: "tom" }));
  await page.evaluate(() => testPage.profile.user?.saveNow());
  await logIn(mia());
  await page.evaluate(() => testPage.profile.user?.saveNow());
  for (const ahead of [40_000, -3_600_000]) {
    await loseLine();
    await setClock(page, ahead);
    expect(await reconnect()).toEqual({ account: "mia" });
  }
  await page.evaluate(() => testPage.profile.user?.saveNow());
  const listed = () =>
    page.evaluate(() => [
      testPage.getLastUserFromStore()?.account,
      ...testPage.getUserListFromStore().map(({ account }) => account),
    ]);
  expect((await listed()).slice(0, 2)).toEqual(["mia", "mia"]);
  await logIn(mia({ account: "tom" }));
  await page.evaluate(() => testPage.profile.user?.saveNow());
  expect((await listed()).slice(0, 2)).toEqual(["tom", "tom"]);
  await startPage();
});

test("a saved key that the server has refused is deleted before the next start", async () => {
  await logIn(mia());
  await page.evaluate(() => testPage.profile.user?.saveNow());
  const savedKey = () => page.evaluate(() => testPage.getLastUserFromStore()?.authKey);
  const authKey = await savedKey();
  server.control.refuseLogins(401);
  expect(await logIn(mia({ authKey: "tavrxi" }))).toMatchObject({ code: "HTTP_STATUS_401" });
  expect(await savedKey()).toBe(authKey);
  expect(await logIn(mia({ authKey }))).toMatchObject({ code: "HTTP_STATUS_401" });
  expect(await savedKey()).toBeUndefined();
});

test("a saved key is kept if only another server at the same host refuses it", async () => {
  await logIn(mia());
  await page.evaluate(() => testPage.profile.user?.saveNow());
  const savedKey = () => page.evaluate(() => testPage.getLastUserFromStore()?.authKey);
  const authKey = await savedKey();
  await startPage();
  const other = await startDevServer({ host: ownAddress, certificate, port: 11443 });
  other.control.refuseLogins(401);
  server.control.refuseLogins(503);
  try {
    expect(await logIn(mia({ authKey }))).toMatchObject({ code: "HTTP_STATUS_401" });
    expect(await savedKey()).toBe(authKey);
  } finally {
    await other.stop();
  }
  server.control.allowLogins();
  expect(await logIn(mia({ authKey }))).toEqual({ account: "mia" });
});

test("a login token is replaced on the server's request, and the new one is saved", async () => {
  server.control.askForRenewal("mia");
  expect(await logIn(mia())).toEqual({ account: "mia" });
  await waitFor("the new token", () =>
    page.evaluate(() => {
      const { user } = testPage.profile;
      if (!user || user.tokenNeedRenew) return false;
      return testPage.getUserFromStore(user.identify)?.authKey === user.authKey;
    }),
  );
  expect(server.control.arrived("userrenewauthtoken")).toHaveLength(1);
  await loseLine();
  expect(await reconnect()).toEqual({ account: "mia" });
});

type Trouble = (control: DevServer["control"]) => unknown;

const onLogin = { on: "userlogin", account: "mia" } as const;

test.each<[string, string, Trouble, Partial<LoginInfo>?]>([
  ["a wrong password", "HTTP_STATUS_401", () => {}, { authKey: "wrong" }],
  ["an expired token", "INVALID_TOKEN", () => {}, { authKey: "a1".repeat(32) }],
  ["a locked account", "HTTP_STATUS_403", (control) => control.refuseLogins(403)],
  [
    "a web page instead of an answer",
    "COMMON_ERROR",
    (control) => control.rules.add({ on: "serverInfo", do: "raw", data: "<html>Proxy</html>" }),
  ],
  [
    "no token",
    "HTTP_DATA_ERROR",
    (control) => {
      control.serverInfo = { token: "" };
    },
  ],
  [
    "an invalid token",
    "COMMON_ERROR",
    (control) => {
      control.serverInfo = { token: "short" };
    },
  ],
  [
    "no version",
    "SERVER_VERSION_UNKNOWN",
    (control) => {
      control.serverInfo = { version: "abc" };
    },
  ],
  [
    "an old server",
    "SERVER_VERSION_NOT_SUPPORT",
    (control) => {
      control.serverInfo = { version: "v5.9" };
    },
  ],
  [
    "an old client",
    "CLIENT_REQUIRE_UPDATE",
    (control) => {
      control.serverInfo = { clientUpdate: { version: "99.0", strategy: "force" } };
    },
  ],
  [
    "a refused login",
    "SOCKET_FAIL",
    (control) => {
      control.rules.add({ ...onLogin, do: "fail", message: "Nobody is let in today." });
      control.rules.add({ on: "syssessionid", part: "push", do: "drop" });
    },
  ],
  ["no answer", "SOCKET_TIMEOUT", (control) => control.rules.add({ ...onLogin, do: "drop" })],
  [
    "a lost connection",
    "SOCKET_CLOSED",
    (control) => control.rules.add({ ...onLogin, part: "request", do: "close" }),
  ],
  [
    "an address without a server",
    "HTTP_REQUEST_FAIL",
    () => {},
    { server: `http://${ownAddress}:9` },
  ],
])("after a login that ends with %s, the next one works", async (_, code, makeTrouble, more) => {
  makeTrouble(server.control);
  const usual = code === "SOCKET_TIMEOUT" ? await setReplyTime(SHORT_WAIT) : undefined;
  const outcome = await logIn(mia(more));
  if (usual) await setReplyTime(usual);
  expect(outcome).toMatchObject({ code, text: expect.stringMatching(/\w/) });
  const logins = (await told()).filter(([name]) => name === "login");
  expect(logins).toEqual([["login", code, false]]);
  server.control.rules.clear();
  server.control.allowLogins();
  server.control.serverInfo = {};
  expect(await logIn(mia())).toEqual({ account: "mia" });
  expect(await page.evaluate(() => testPage.socket.isConnected)).toBe(true);
});

test.each([
  [405, "Come back on Monday.", "HTTP_STATUS_405", /^Come back on Monday\.$/],
  [405, "<html>Not allowed</html>", "HTTP_STATUS_405", /^[^<>]+$/],
  [500, '{"message": "The books are closed."}', "SER_ERR", /^The books are closed\.$/],
  [200, '{"message": "The licence has ended."}', "HTTP_DATA_ERROR", /^The licence has ended\.$/],
])("a refused login with status %i shows the message of %s", async (status, body, code, text) => {
  server.control.refuseLogins(status, body);
  expect(await logIn(mia())).toEqual({ code, text: expect.stringMatching(text) });
});

test("an unknown back end in the address opens the server's start page", async () => {
  const address = `${server.address}nobody`;
  expect(await logIn(mia({ server: address }))).toEqual({ account: "mia" });
  expect(await logIn(mia({ server: address, authKey: "wrong" }))).toMatchObject({
    code: "HTTP_STATUS_401",
  });
});

test("a late reply to a cancelled login is ignored", async () => {
  server.control.rules.add({ on: "serverInfo", do: "delay", milliseconds: 600, times: 1 });
  expect(await logIn(mia(), "normal", 200)).toMatchObject({ code: "COMMON_ERROR" });
  expect(await logIn(mia())).toEqual({ account: "mia" });
  await page.waitForTimeout(700);
  expect(server.control.arrived("userlogin")).toHaveLength(1);
  expect(await page.evaluate(() => testPage.changeUserStatus("busy"))).toBe(true);
});

test("a silent test login that is answered late doesn't affect the current login", async () => {
  server.control.rules.add({ on: "serverInfo", do: "delay", milliseconds: 800, times: 1 });
  const [trial, login] = await Promise.all([
    logIn(mia({ account: "tom" }), "silent"),
    logIn(mia()),
  ]);
  expect(login).toEqual({ account: "mia" });
  expect(trial).toMatchObject({ code: "USER_CANCELED" });
  expect(await statusName()).toBe("online");
});

test("logging out during a reconnect cancels it", async () => {
  await logIn(mia());
  await loseLine();
  server.control.rules.add({ on: "serverInfo", do: "delay", milliseconds: 300, times: 1 });
  const outcome = page.evaluate(async () => {
    const attempt = testPage.outcomeOf(testPage.reconnect());
    await testPage.logout();
    return attempt;
  });
  expect(await outcome).toMatchObject({ code: "USER_CANCELED" });
  expect(await statusName()).toBe("unverified");
  expect(server.control.arrived("userlogin")).toHaveLength(1);
});

test("an unknown login mode is treated as the default one", async () => {
  await logIn(mia());
  expect(await logIn(mia({ account: "tom" }), "quick" as LoginMode)).toEqual({ account: "tom" });
  expect(await page.evaluate(() => testPage.profile.user?.account)).toBe("tom");
});

test("another spelling of the account uses the same database", async () => {
  await logIn(mia({ account: "MIA@example.com" }));
  const openDatabase = () => page.evaluate(() => testPage.db.database?.identify);
  const before = await openDatabase();
  expect(before).toMatch(/^mia@/);
  await loseLine();
  expect(await reconnect()).toEqual({ account: "mia" });
  expect(await openDatabase()).toBe(before);
});

test("a login on another device logs out this client permanently and shows the reason", async () => {
  await logIn(mia());
  await told();
  await Peer.logIn(server.address, { account: "mia", device: "phone" });
  await waitFor("word of the phone", async () =>
    (await told()).some(([name, device]) => name === "other device" && device === "phone"),
  );
  await Peer.logIn(server.address, "mia");
  await waitFor("the end", async () => (await statusName()) === "unverified");
  expect(await told()).toEqual([["logout", undefined, "USER_KICKOFF_1", false]]);
  const reason = await page.evaluate(() => testPage.lang.error("USER_KICKOFF_1"));
  expect(reason).not.toContain("USER_KICKOFF");
  expect(await reconnect()).toMatchObject({ code: "USER_INVALID" });
});

test("lost, late and duplicated replies only affect their own request", async () => {
  await logIn(mia());
  const ask = (id: number) =>
    page.evaluate(async (member) => {
      try {
        const found = await testPage.socket.sendAndListen({
          method: "userGetList",
          params: [[member]],
        });
        return Array.isArray(found) ? found.map(({ account }) => account) : found;
      } catch (error) {
        return String(error);
      }
    }, id);
  const { rules } = server.control;
  rules.add({ on: "usergetlist", do: "delay", milliseconds: SHORT_WAIT + 300, times: 1 });
  const usual = await setReplyTime(SHORT_WAIT);
  const late = ask(2);
  await setReplyTime(usual);
  await page.waitForTimeout(SHORT_WAIT);
  rules.add({ on: "usergetlist", do: "double", times: 1 });
  const [first, second] = [await ask(3), await ask(4)];
  expect(await late).toContain("timed out");
  expect(first).not.toEqual(second);
  expect([first, second].flat()).toHaveLength(2);
});

test("invalid data on the connection is ignored", async () => {
  await startServer({ cipher: false });
  await logIn(mia());
  for (const data of ["null", "7", '"userlogout"', "[]", "[99,[]]", "{}", "<html>"]) {
    server.control.rules.add({ on: "noise", part: "push", do: "raw", data, times: 1 });
    server.actions.push("mia", { method: "noise" });
  }
  expect(await page.evaluate(() => testPage.changeUserStatus("busy"))).toBe(true);
  expect(await statusName()).toBe("busy");
});

test("the result of a password change comes from the server's reply, whatever colleagues do", async () => {
  // Without a login token, the client logs in with its password.
  server.control.serverInfo = { authToken: null };
  await logIn(mia());
  server.control.rules.add({ on: "userupdate", do: "fail", message: "Too short.", times: 1 });
  const change = (password: string) =>
    page.evaluate(async (text) => {
      try {
        const changing = testPage.changeUserPassword(text);
        // A push about a colleague arrives before the reply.
        const news = { method: "userupdate", data: { id: 2, status: "busy" } };
        Reflect.apply(Reflect.get(testPage.socket, "onData"), testPage.socket, [news]);
        await changing;
        return "changed";
      } catch (error) {
        return String(error);
      }
    }, password);
  expect(await change("abc")).toContain("Too short.");
  expect(await change("a better one")).toBe("changed");
  await loseLine();
  expect(await reconnect()).toEqual({ account: "mia" });
});

test("settings changed while offline are kept after a restart, and synchronised in both directions", async () => {
  await logIn(mia());
  await loseLine();
  await page.evaluate(() => testPage.profile.userConfig?.set("ui.app.onClose", "minimize"));
  const laptop = await Peer.logIn(server.address, { account: "mia", device: "laptop" });
  const theirs = { "ui.app.onClose": "close", "shortcut.sendMessage": "Ctrl+Enter" };
  await laptop.ask("usersyncsettings", ["mia", theirs]);
  await waitFor("the settings to be saved", () =>
    page.evaluate(() =>
      Object.values({ ...localStorage }).some((text) => text.includes("minimize")),
    ),
  );
  await startPage();

  const pushed = laptop.next("usersyncsettings");
  await logIn(mia());
  expect((await pushed).data).toEqual({ "ui.app.onClose": "minimize" });
  const here = await page.evaluate(() => {
    const { appCloseOption, sendMessageHotkey } = testPage.profile.userConfig ?? {};
    return [appCloseOption, sendMessageHotkey];
  });
  expect(here).toEqual(["minimize", "Ctrl+Enter"]);

  const all = laptop.next("usersyncsettings");
  await page.evaluate(() => testPage.logout());
  expect((await all).data).toMatchObject({ "shortcut.sendMessage": "Ctrl+Enter", hash: /./ });
  await waitFor("the logout", () => server.control.arrived("userlogout").length > 0);
});

test("credentials never appear in logs, and only those to remember are saved", async () => {
  const storage = () => page.evaluate(() => JSON.stringify({ ...localStorage }));
  const secretsOfPage = () =>
    page.evaluate(() => {
      const { token = "", authToken = "", sessionID = "" } = testPage.profile.user ?? {};
      return { token, authToken, sessionID };
    });
  const password = "open sesame";
  await startServer({ password });
  await page.evaluate(() => localStorage.clear());
  await logIn(mia({ authKey: password, rememberMe: false }));
  const renewed = await page.evaluate(() => testPage.renewAuthToken());
  await whenSaved();
  const forgotten = { ...(await secretsOfPage()), renewed: String(renewed) };
  const typed = [password, digest(password), digest("tavrix")];
  for (const secret of [...Object.values(forgotten), ...typed]) {
    expect(secret).not.toBe("");
    expect(await storage()).not.toContain(secret);
  }
  await logIn(mia({ authKey: password }));
  await whenSaved();
  const { authToken, ...others } = await secretsOfPage();
  expect(await storage()).toContain(authToken);
  for (const secret of Object.values(others)) expect(await storage()).not.toContain(secret);

  const log = JSON.stringify(await Promise.all(written));
  expect(log).toContain("serverInfo");
  for (const secret of [
    ...Object.values(forgotten),
    authToken,
    ...Object.values(others),
    ...typed,
  ]) {
    expect(log).not.toContain(secret);
  }
  expect(log).not.toContain("salt&pepper");
});
