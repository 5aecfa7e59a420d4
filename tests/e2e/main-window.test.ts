/** The main window: links, lost connections, and closing. */
import { type DevServer, startDevServer } from "@dev-server/server";
import { openPointer, placeOnScreen } from "@host/testing/pointer";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from "vitest";
import {
  type Application,
  type ApplicationOptions,
  startApplication,
  waitFor,
} from "./harness/application";
import { logInAs, openMainWindow } from "./harness/main-window";
import { openTray } from "./harness/tray";

declare global {
  var $commands: Map<string, import("@/core/commander").Command>;
}

let server: DevServer;
let application: Application;
let page: Page;

async function start(options: ApplicationOptions = {}): Promise<void> {
  application = await startApplication({ config: { ui: { defaultLang: "en" } }, ...options });
  page = await openMainWindow(application);
}

async function logIn(): Promise<void> {
  await logInAs(page, server);
  await page.locator(".hide-login").waitFor({ state: "attached" });
}

const bar = () => page.locator(".app-auto-reconnect-bar");
const isIn = () => page.locator("#app-view.hide-login").count();
const statusName = () => page.evaluate(() => $profile.user?.statusName);

const sleep = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

/** Drops the connection with a clock in the past, so that it seems to be lost for long. */
async function loseLineLongAgo(): Promise<void> {
  await page.evaluate(() => {
    const { now } = Date;
    Object.assign(globalThis, { now });
    Date.now = () => now.call(Date) - 20_000;
  });
  server.actions.cut("mia");
  await expect.poll(statusName).toBe("offline");
  // Login keys contain the time, so it must be right again.
  await page.evaluate(() => {
    Date.now = Reflect.get(globalThis, "now");
  });
}

beforeAll(async () => {
  server = await startDevServer({ port: 0 });
  await start();
});

beforeEach(async () => {
  server.control.rules.clear();
  server.control.allowLogins();
  if ((await isIn()) === 0) await logIn();
  await expect.poll(statusName).toBe("online");
});

afterAll(async () => {
  await application?.stop();
  await server?.stop();
});

test("a short interruption isn't shown; a long one is, and the user can reconnect immediately", async () => {
  const countLogins = () => server.control.arrived("userlogin").length;
  const before = countLogins();
  server.actions.cut("mia");
  await expect.poll(countLogins).toBe(before + 1);
  await expect.poll(statusName).toBe("online");
  expect(await bar().count()).toBe(0);

  server.control.refuseLogins(503);
  // The attempt must fail after the clock is right again, or the bar appears only after the next
  // one.
  server.control.rules.add({ on: "serverInfo", do: "delay", milliseconds: 1000, times: 1 });
  await loseLineLongAgo();
  await bar().getByText("Try now").waitFor();
  expect(await isIn()).toBe(1);
  server.control.allowLogins();
  await bar().getByText("Try now").click();
  await bar().waitFor({ state: "detached" });
  await expect.poll(statusName).toBe("online");
});

test("logging out during a reconnect cancels it", async () => {
  const countLogins = () => server.control.arrived("userlogin").length;
  const before = countLogins();
  // Open the menu first, so that the logout comes in time on busy machines, too.
  await page.locator(".app-nav-user a").click();
  await page.getByRole("menuitem", { name: "Log out" }).hover();
  server.control.rules.add({ on: "serverInfo", do: "delay", milliseconds: 3000 });
  server.actions.cut("mia");
  await expect.poll(() => page.evaluate(() => $profile.user?.isLogging)).toBe(true);
  await page.getByRole("menuitem", { name: "Log out" }).click();
  await expect.poll(isIn).toBe(0);
  await expect.poll(() => page.evaluate(() => $profile.user?.isLogging)).toBe(false);
  expect(await isIn()).toBe(0);
  expect(await page.locator(".messager.danger").count()).toBe(0);
  // A wrong second attempt would arrive before this login.
  server.control.rules.clear();
  await logIn();
  expect(countLogins()).toBe(before + 1);
});

test("if the password was changed in the meantime, the login page appears with the reason", async () => {
  server.control.refuseLogins(503);
  server.actions.cut("mia");
  await expect.poll(statusName).toBe("offline");
  server.actions.changePassword("mia", "another");
  server.control.allowLogins();
  await expect.poll(isIn).toBe(0);
  await page.locator(".messager.danger a").last().click();
  server.actions.changePassword("mia", "tavrix");
});

test("invalid routes don't lose any data", async () => {
  const chats = page.locator(".app-chats");
  await chats.evaluate((element) => Object.assign(element, { isSame: true }));
  for (const route of ["#/nowhere", "#/no/such/place/at/all", "#/%zz"]) {
    await page.evaluate((hash) => {
      location.hash = hash;
    }, route);
    await chats.waitFor({ state: "hidden" });
    await page.locator(".nav-item").first().click();
    await chats.waitFor();
  }
  expect(await chats.evaluate((element) => "isSame" in element)).toBe(true);
});

test("the window's buttons can be used while a dialog is open", async () => {
  await page.evaluate(() => $commands.get("showLanguageSwitchDialog")?.func({}));
  await page.locator(".modal.in .app-language-switcher").waitFor();
  const isMaximized = () => page.evaluate(() => shellAPI.currentWindow.isMaximized());
  await page.click("#max-window-btn");
  await expect.poll(isMaximized).toBe(true);
  await page.click("#max-window-btn");
  await expect.poll(isMaximized).toBe(false);
  await page.keyboard.press("Escape");
  await page.locator(".app-language-switcher").waitFor({ state: "detached" });
});

test("a click at the window's upper edge closes a menu", async () => {
  const pointer = await openPointer(application.display);
  onTestFinished(pointer.close);
  await page.getByRole("button", { name: "New chat" }).click();
  await page.locator(".contextmenu.in").waitFor();
  await pointer.pointAt(await placeOnScreen(page.getByPlaceholder("Search").first()), "page");
  pointer.use("click", 1);
  await page.locator(".contextmenu").waitFor({ state: "detached" });
});

interface Followed {
  /** Names of the commands that the link ran. */
  readonly ran: readonly string[];
  /** Addresses that were opened in the browser or by the system. */
  readonly opened: readonly string[];
  readonly dialogs: readonly unknown[];
}

/** Clicks on a link in the page and records what happens. `fromContent`: others wrote the link. */
const follow = (url: string, fromContent: boolean): Promise<Followed> =>
  page.evaluate(
    async ([address, isContent]) => {
      const ran: string[] = [];
      const opened: string[] = [];
      const dialogs: unknown[] = [];
      $platform.modules.ui.openExternal = async (target) => {
        opened.push(target);
      };
      const held = [...$commands];
      for (const [name, command] of held) {
        const func: typeof command.func = (...args) => {
          ran.push(name);
          return command.func(...args);
        };
        $commands.set(name, { ...command, func });
      }
      $commands.set("openWebviewDialog", {
        name: "openWebviewDialog",
        func: (_context, ...args) => dialogs.push(args[1]),
      });
      const holder = document.createElement("div");
      holder.toggleAttribute("data-from-content", isContent);
      // An attribute within the content must not make it trusted.
      const inner = document.createElement("div");
      inner.setAttribute("data-from-content", "false");
      const link = document.createElement("a");
      link.href = address;
      (isContent ? inner : holder).append(link);
      if (isContent) holder.append(inner);
      document.body.append(holder);
      link.click();
      // Links only wait for promises, which are settled before the next task.
      await new Promise((resolve) => setTimeout(resolve));
      holder.remove();
      $commands.clear();
      for (const [name, command] of held) $commands.set(name, command);
      return { ran, opened, dialogs };
    },
    [url, fromContent] as const,
  );

const program = "file:///usr/bin/xterm";
const page1 = "https://wiki.example/a_(b)";
const script = `!openUrlInDialog/${encodeURIComponent(page1)}/?size=lg&executeScript=x&injectForm=y`;

test("links in messages can show content, but never send messages, run programs or change the user's pages", async () => {
  const cases: [string, Partial<Followed>, Partial<Followed>][] = [
    [page1, { opened: [page1] }, { opened: [page1] }],
    [program, { ran: [], opened: [] }, { opened: [program] }],
    ["krt://setRoute/chats/recents", { ran: ["setRoute"] }, { ran: ["setRoute"] }],
    ["!setRoute/chats|showAlert/x", { ran: ["setRoute"] }, { ran: ["setRoute", "showAlert"] }],
    [`krt:openUrlInBrowser/${encodeURIComponent(program)}`, { opened: [] }, { opened: [program] }],
    ["|closeDisplay", { ran: [] }, { ran: ["closeDisplay"] }],
    ["!nothing/1", { ran: [] }, { ran: [] }],
    ["!setRoute/%zz", { ran: [] }, { ran: [] }],
    [
      script,
      { dialogs: [{ url: page1, size: "lg" }] },
      { dialogs: [{ url: page1, size: "lg", executeScript: "x", injectForm: "y" }] },
    ],
  ];
  const address = page.url().split("#")[0];
  for (const [url, byOthers, byClient] of cases) {
    expect(await follow(url, true), `${url} in a message`).toMatchObject(byOthers);
    expect(await follow(url, false), url).toMatchObject(byClient);
  }
  expect(page.url().split("#")[0]).toBe(address);
  expect(await isIn()).toBe(1);
});

async function close(): Promise<void> {
  // After a second request within a second, the main process asks whether to quit.
  await sleep(1100);
  await page.evaluate(() => void shellAPI.currentWindow.close());
}

test("the answer to the question on closing is remembered, also without a server", async () => {
  const answer = async (text: string, remember = false) => {
    await close();
    await application.answer(text, { remember });
  };
  const isMinimized = () => page.evaluate(() => shellAPI.currentWindow.isMinimized());
  await answer("Cancel", true);
  expect(await isMinimized()).toBe(false);
  // Without a tray icon, the window stays in the taskbar.
  await answer("Minimize");
  await expect.poll(isMinimized).toBe(true);
  expect(await page.evaluate(() => shellAPI.currentWindow.isVisible())).toBe(true);

  const { port } = server;
  await server.stop();
  await answer("Quit", true);
  expect(await application.ended()).toBe(0);

  const tray = await openTray();
  onTestFinished(tray.stop);
  server = await startDevServer({ port });
  await start({ after: application, env: tray.env });
  await logIn();
  const choose = (option: "minimize" | "close") =>
    page.evaluate((chosen) => {
      if ($profile.user) $profile.user.config.appCloseOption = chosen;
    }, option);
  const isVisible = () => page.evaluate(() => shellAPI.currentWindow.isVisible());
  expect(await page.evaluate(() => $profile.user?.config.appCloseOption)).toBe("close");
  await choose("minimize");
  await close();
  await expect.poll(isVisible).toBe(false);
  await tray.press(await waitFor("the tray icon", () => tray.icons.at(-1)));
  await expect.poll(isVisible).toBe(true);

  await choose("close");
  await close();
  expect(await application.ended()).toBe(0);
});
