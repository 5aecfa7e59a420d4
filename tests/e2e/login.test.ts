/** The login page, mostly by keyboard, with correct and wrong input. */
import { readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { digest } from "@dev-server/company/people";
import { type DevServer, startDevServer } from "@dev-server/server";
import { ownAddress } from "@dev-server/testing/loopback";
import { openPointer, placeOnScreen } from "@host/testing/pointer";
import { startWebSite } from "@host/testing/web-site";
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";

const PASSWORD = "Sesam-42";

let server: DevServer;
let application: Application;

/** Quits the application and starts it again. */
async function startAgain(...args: string[]): Promise<void> {
  application.process.kill("SIGTERM");
  await application.ended();
  application = await startApplication({ after: application, args });
}

const openForm = async (name?: string): Promise<Page> => {
  const page = await application.page(name);
  // Still logged in if the previous test has failed.
  if (await page.locator(".hide-login").count()) await page.evaluate(() => $server.logout());
  await page.waitForSelector("#account", { state: "attached" });
  return page;
};

/** Moves the focus to a control by Tab. Fails if that can't be done. */
async function tabTo(page: Page, selector: string, key = "Tab"): Promise<void> {
  for (let step = 0; step < 40; step++) {
    if (await page.evaluate((text) => document.activeElement?.matches(text), selector)) return;
    await page.keyboard.press(key);
  }
  throw new Error(`${key} doesn't lead to ${selector}.`);
}

async function type(page: Page, selector: string, text: string): Promise<void> {
  await tabTo(page, selector);
  await page.keyboard.press("Control+A");
  await page.keyboard.type(text);
}

async function logIn(page: Page, account: string, password = PASSWORD, address = server.address) {
  await tabTo(page, ":is(#serverUrl, #account)");
  if (await page.locator("#serverUrl").isVisible()) await type(page, "#serverUrl", address);
  await type(page, "#account", account);
  // The field is disabled while it holds a saved key.
  if (await page.isEnabled("#password")) await type(page, "#password", password);
  await tabTo(page, ":is(#password:enabled, #loginBtn)");
  await page.keyboard.press("Enter");
}

const isIn = (page: Page) => page.waitForSelector("#app-view.hide-login", { state: "attached" });
const isOut = (page: Page) =>
  page.waitForSelector("#app-view:not(.hide-login)", { state: "attached" });

async function logOut(page: Page): Promise<void> {
  // Wait for the first chat, which takes the focus when it opens.
  await page.locator(".app-chat").first().waitFor();
  const item = page.getByRole("menuitem", { name: "Log out" });
  await waitFor("the user's menu", async () => {
    if (!(await item.isVisible())) {
      await tabTo(page, ".app-nav-user *");
      await page.keyboard.press("Enter");
    }
    return item.waitFor({ timeout: 2000 }).then(
      () => true,
      () => false,
    );
  });
  await tabTo(page, "[role=menuitem]:nth-last-child(2)", "ArrowUp");
  await page.keyboard.press("Enter");
  await isOut(page);
}

const reload = (page: Page) =>
  Promise.all([
    page.waitForEvent("load"),
    // The call may fail, since the page goes away.
    page.evaluate(() => shellAPI.currentWindow.reload()).catch(() => {}),
  ]);

/** Fills the local storage and truncates the stored settings. */
const spoilStorage = (page: Page) =>
  page.evaluate(() => {
    localStorage.setItem("LOCAL_SETTINGS", '{"local.ui.zoomFactor":');
    for (let size = 2 ** 23; size >= 1; size /= 2) {
      try {
        localStorage.setItem(`filler ${size}`, "x".repeat(size));
      } catch {
        // A smaller one may still fit.
      }
    }
  });

const isShown = (page: Page) => page.evaluate(() => shellAPI.currentWindow.isVisible());

beforeAll(async () => {
  server = await startDevServer({ host: ownAddress, password: PASSWORD });
  const defaultUser = { server: server.address, account: "mia", password: "old" };
  application = await startApplication({ config: { ui: { defaultLang: "en", defaultUser } } });
});

afterAll(async () => {
  await application?.stop();
  await server?.stop();
});

test("each failure has its own message; the network check completes and contains no secrets", async () => {
  const old = await startDevServer({ host: ownAddress, version: "3.0", password: PASSWORD });
  onTestFinished(old.stop);
  // An address without a server. The usual one of this machine may have a development server.
  const nowhere = "http://127.0.0.9:9999";
  server.actions.setDisabled("tom", true);

  const page = await openForm();
  await tabTo(page, ".app-login-form .options .btn");
  await page.keyboard.press("Enter");
  await tabTo(page, "[role=menuitem]:first-child", "ArrowDown");
  await page.keyboard.press("Enter");
  await page.locator("#serverUrl").waitFor();
  // Typing replaces the whole saved key, wherever the caret is.
  await page.click("#password");
  await page.keyboard.type("wrong");
  expect(await page.inputValue("#password")).toBe("wrong");

  const alert = page.getByRole("alert");
  const fail = async (account: string, address: string, password = PASSWORD) => {
    await logIn(page, account, password, address);
    await alert.waitFor();
    const text = await alert.innerText();
    return [text, await page.inputValue("#password")];
  };
  const field = page.locator("#password");
  const place = await field.boundingBox();
  expect(await fail("mia", server.address, "wrong")).toEqual([
    "Wrong account name or password.",
    "",
  ]);
  expect(await page.evaluate(() => document.activeElement?.id)).toBe("password");
  expect(await fail("tom", server.address)).toEqual([
    "This account is disabled. Contact your admin.",
    PASSWORD,
  ]);
  server.actions.setDisabled("tom", false);
  expect(await fail("mia", old.address)).toEqual([expect.stringContaining("3.0"), PASSWORD]);
  expect(await fail("mia", "ftp://chat.example")).toEqual([
    expect.not.stringContaining("Network check"),
    PASSWORD,
  ]);
  expect(await fail("mia", nowhere)).toEqual([
    expect.stringMatching(/^Couldn’t reach the server.*Network check »$/s),
    PASSWORD,
  ]);
  expect(await field.boundingBox()).toEqual(place);

  await tabTo(page, "[role=alert] [role=button]", "Shift+Tab");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Check again" }).click();
  const saved = page.evaluate(
    () =>
      new Promise<string>((resolve) => {
        Object.assign($platform.modules.dialog, { showSaveFileDialog: resolve });
      }),
  );
  await page.getByRole("button", { name: "Export" }).click();
  const log = await saved;
  expect(log).toContain("[HTTP_");
  for (const secret of [PASSWORD, digest(PASSWORD)]) expect(log).not.toContain(secret);
  await page.keyboard.press("Escape");
  await page.locator(".app-net-diagnostics").waitFor({ state: "detached" });

  await logIn(page, " mia ", PASSWORD, ` ${server.address.toUpperCase()} `);
  await isIn(page);
  await logOut(page);
});

test("an optional update is offered after the login; a required one prevents the login with a message", async () => {
  const page = await openForm();
  const guide = page.locator("#app-update-guide-dialog");
  const offer = (strategy: string) =>
    server.control.setNextServerInfo("mia", { clientUpdate: { version: "99.0.0", strategy } });
  const close = async () => {
    await guide.getByRole("button", { name: "Close" }).click();
    await guide.waitFor({ state: "detached" });
  };
  offer("optional");
  await logIn(page, "mia");
  await guide.getByText("A new version is available").waitFor();
  await close();
  await page.locator(".app-nav-user a").click();
  await page.getByRole("menuitem", { name: "New version available" }).click();
  await close();
  await logOut(page);

  offer("force");
  await logIn(page, "mia");
  await guide.getByText("Update to log in to").waitFor();
  await close();
  await page.getByRole("alert").getByText("update", { exact: false }).waitFor();
  await logIn(page, "mia");
  await isIn(page);
  await logOut(page);
});

test("a pointer can press what opens over the page, which itself moves the window", async () => {
  const page = await openForm();
  const pointer = await openPointer(application.display);
  onTestFinished(pointer.close);
  const findPlace = async (target: Locator) => {
    // Waits until it no longer moves.
    await target.click({ trial: true });
    return placeOnScreen(target);
  };
  const press = async (target: Locator) => {
    await pointer.pointAt(await findPlace(target), "page");
    pointer.use("click", 1);
  };
  const edge = await findPlace(page.locator(".app-login-logo"));
  await pointer.pointAt(edge, "grip");
  await press(page.getByRole("button", { name: "More login settings" }));
  await press(page.getByRole("menuitem", { name: "About" }));
  const dialog = page.getByRole("dialog", { name: "About" });
  await dialog.waitFor();
  await pointer.pointAt(edge, "page");
  await pointer.pointAt(await placeOnScreen(page.locator(".display-backdrop > *").last()), "grip");
  await press(dialog.getByRole("button", { name: "Close" }));
  await dialog.waitFor({ state: "detached" });
});

test("LDAP needs one confirmation, and is never enabled without it", async () => {
  const page = await openForm();
  const choose = async () => {
    await page.click(".app-login-form .options .btn");
    await page.getByText("LDAP", { exact: true }).click();
  };
  const remember = page.getByRole("checkbox", { name: "Remember me" });
  await choose();
  await page.getByRole("button", { name: "Cancel" }).click();
  expect(await remember.isChecked()).toBe(true);
  await choose();
  await page.getByText("LDAP login is on").waitFor();
  expect(await remember.isChecked()).toBe(false);
  await page.keyboard.press("Escape");
  await choose();
  await remember.check();
});

test("languages, saved accounts and the user menu can be used with the keyboard", async () => {
  const page = await openForm();
  for (const account of ["mia", "tom"]) {
    await logIn(page, account);
    await isIn(page);
    await logOut(page);
  }

  await tabTo(page, ".app-login-lang", "Shift+Tab");
  await page.keyboard.press("Enter");
  await tabTo(page, ".app-language-switcher [lang=zh-cn]");
  await page.keyboard.press("Space");
  await page.getByText("选择语言").waitFor();
  await tabTo(page, ".app-language-switcher [lang=en]");
  await page.keyboard.press("Space");
  await page.getByText("Choose a language").waitFor();
  await page.keyboard.press("Escape");

  const swap = page.locator("#app-login-swap-user");
  const openAccounts = async () => {
    await tabTo(page, "[aria-label='Switch account']");
    await page.keyboard.press("Enter");
    await swap.waitFor();
  };
  await openAccounts();
  await tabTo(page, ".app-swap-user > .item:nth-child(2)");
  await page.keyboard.press("Enter");
  await swap.waitFor({ state: "detached" });
  expect(await page.inputValue("#account")).toBe("mia");
  expect(await page.evaluate(() => document.activeElement?.id)).toBe("account");

  await openAccounts();
  await tabTo(page, ".app-swap-user > .item:nth-child(1) .btn");
  await page.keyboard.press("Enter");
  await expect.poll(() => page.locator(".app-swap-user > .item").count()).toBe(1);
  await page.keyboard.press("Enter");
  await swap.waitFor({ state: "detached" });
  await page.keyboard.press("Enter");
  await isIn(page);
  // The open chat has the focus, also after the second login.
  await page.locator(".app-chat-sendbox-editor:focus").waitFor();
  await logOut(page);
});

test("two accounts can be used in two windows; one account stays logged in only in the last window", async () => {
  const first = await openForm();
  await logIn(first, "mia");
  await isIn(first);
  await application.launchAgain();
  await application.answer("OK");
  const name = await waitFor(
    "the second window",
    () => /create main window "(main-(?!1")\d+)"/.exec(application.log())?.[1],
  );
  const second = await openForm(name);
  await logIn(second, "tom");
  await isIn(second);

  // Ports of a server share their cookies.
  const site = await startWebSite({}, ownAddress);
  for (const page of [first, second]) {
    const sid = await page.evaluate(async (url) => {
      await fetch(url, { method: "POST", credentials: "include", mode: "no-cors" });
      return $profile.user?.sidCookieInfo.value;
    }, `${site.origin}/authorize/uploadChatAvatar`);
    expect(site.requests.at(-1)?.cookie.split("; ")).toContain(`sid=${sid}`);
  }
  site.stop();

  // Only the first window logs in again after a reload, but every window removes the mark.
  await second.evaluate(() => localStorage.setItem("autoLoginNextTime", "true"));
  await reload(second);
  await openForm(name);
  expect(await second.evaluate(() => localStorage.getItem("autoLoginNextTime"))).toBeNull();
  await logIn(second, "tom");
  await isIn(second);
  await isIn(first);

  // The form offers the window's own account, although the other one was saved last.
  await second.evaluate(() => $profile.user?.saveNow());
  await logOut(first);
  await isIn(second);
  expect(await first.inputValue("#account")).toBe("mia");

  await logIn(first, "tom");
  await isIn(first);
  await isOut(second);
  await second.getByText("You’ve logged in somewhere else.").waitFor();
  // Text and Enter that were meant for a chat don't reach the form.
  expect(await second.evaluate(() => document.activeElement?.tagName)).toBe("BODY");
  await second.getByRole("button", { name: "Log in again" }).click();
  await isIn(second);
  await isOut(first);
});

test("language and login form are restored at the next start, or the user is logged in automatically", async () => {
  let page = await openForm();
  await logIn(page, "mia");
  await isIn(page);
  await page.evaluate(() => Object.assign(window, { isSamePage: true }));
  await page.locator(".app-nav-user a").click();
  await page.getByRole("menuitem", { name: "Language" }).click();
  await page.locator(".app-language-switcher [lang=ja]").click();
  await page.getByPlaceholder("検索").first().waitFor();
  expect(await page.evaluate(() => "isSamePage" in window)).toBe(true);

  await startAgain();
  page = await openForm();
  await page.getByLabel("アカウント", { exact: true }).waitFor();
  expect(await page.inputValue("#account")).toBe("mia");
  await tabTo(page, ".options .checkbox:nth-child(2) input");
  await page.keyboard.press("Space");
  await tabTo(page, "#loginBtn", "Shift+Tab");
  await page.keyboard.press("Enter");
  await isIn(page);

  await reload(page);
  await isIn(page);

  server.control.refuseLogins(503);
  await startAgain("--open-at-login");
  page = await openForm();
  await expect.poll(() => isShown(page)).toBe(true);
  await page.getByRole("alert").waitFor();

  server.control.allowLogins();
  await spoilStorage(page);
  await reload(page);
  await isIn(page);
  const warnings = (await page.consoleMessages()).map((message) => message.text());
  expect(warnings).toContainEqual(expect.stringContaining("local settings are damaged"));

  // On a full disk, the browser can replace its storage by an empty one.
  const data = join(application.folder, "home/.config/tavrix");
  const copies = join(data, "users/accounts");
  const readCopy = (name: string) => readFileSync(join(copies, name, "account.json"), "utf8");
  await waitFor("the copy of the account", () =>
    readdirSync(copies).some((name) => readCopy(name).includes('"autoLogin":true')),
  );
  application.process.kill("SIGKILL");
  await application.ended();
  rmSync(join(data, "engine/Default/Local Storage"), { recursive: true });
  application = await startApplication({ after: application });
  await isIn(await application.page());
});
