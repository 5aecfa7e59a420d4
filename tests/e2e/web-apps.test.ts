/** Apps that are web pages, beside the chats. */
import { type DevServer, startDevServer } from "@dev-server/server";
import { ownAddress } from "@dev-server/testing/loopback";
import { startWebSite, type WebSite } from "@host/testing/web-site";
import type { Frame, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { waitFor } from "./harness/application";
import { startClient, stopClients } from "./harness/client";
import { logInAs } from "./harness/main-window";

const ROBIN = "1&5";

let server: DevServer;
let site: WebSite;
let page: Page;

beforeAll(async () => {
  server = await startDevServer({ host: ownAddress });
  site = await startWebSite({ "/": "<!doctype html><title>Elsewhere</title>" });
  ({ page } = await startClient(server));
});
afterAll(async () => {
  await stopClients();
  await server?.stop();
  site?.stop();
});

const go = (route: string) =>
  page.evaluate((hash) => {
    location.hash = hash;
  }, route);

const findFrame = (part: string): Promise<Frame> =>
  waitFor(`the page ${part}`, () => page.frames().find((frame) => frame.url().includes(part)));

const embedded = () =>
  page
    .frames()
    .slice(1)
    .map((frame) => frame.url());

const tabs = () => page.locator(".app-exts-tab").allInnerTexts();

/** Sends a link that leads the board to another page, and follows it. */
async function followLink(name: string, address: string): Promise<void> {
  const link = `krt:openInApp/company-board/${encodeURIComponent(address)}`;
  server.actions.write("robin", ROBIN, `[${name}](${link})`, { contentType: "text" });
  await go(`#/chats/recents/${ROBIN}`);
  await page.locator(".app-message-content-text").getByRole("link", { name }).click();
  await expect.poll(() => page.evaluate(() => location.hash)).toBe("#/exts/app/company-board");
}

test("the board keeps its content, follows links to web pages, and is closed for the next user", async () => {
  await page.locator('[data-id="apps"]').click();
  await page.locator(".app-home").getByText("今日看板").click();
  const board = await findFrame("board.html");
  const notes = board.locator("#notes");
  await notes.click();
  await page.keyboard.type("milk");
  await expect.poll(tabs).toEqual(["Apps", "今日看板 · 4 字"]);
  await board.evaluate(() => scrollTo(0, 300));

  // A notice leads to a chat without a click into the window.
  await go(`#/chats/recents/${ROBIN}`);
  const sendBox = page.locator(".app-chat-sendbox-editor:visible");
  await expect
    .poll(() => sendBox.evaluate((box) => box.contains(document.activeElement)))
    .toBe(true);
  await page.keyboard.type("hello");
  // A hidden page can't keep the keyboard, even if it takes it by itself.
  const isBack = page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        addEventListener("focus", () => resolve(), { once: true });
      }),
  );
  await notes.evaluate((field) => field.focus({ preventScroll: true }));
  await isBack;
  await page.keyboard.type(" there");
  await expect.poll(() => sendBox.innerText()).toContain("hello there");
  expect(await notes.inputValue()).toBe("milk");

  const before = embedded();
  await followLink("script", "javascript:document.title='attacked'");
  await followLink("file", "file:///etc/hostname");
  expect(await board.evaluate(() => [scrollY, document.title])).toEqual([300, "今日看板 · 4 字"]);
  expect(embedded()).toEqual(before);

  await followLink("handbook", `${server.address}backend/handbook.html`);
  await findFrame("handbook.html");
  await followLink("elsewhere", site.origin);
  const question = page.getByRole("dialog").filter({ hasText: site.origin });
  await question.getByText("OK").click();
  await question.waitFor({ state: "detached" });
  await findFrame(site.origin);
  // The link has been followed and doesn't count again.
  await page.locator('[data-id="chats"]').click();
  await page.locator('[data-id="apps"]').click();
  expect(await question.count()).toBe(0);
  await findFrame(site.origin);

  await page.evaluate(() => $server.logout());
  await logInAs(page, server, "tom");
  await go("#/exts");
  await expect.poll(tabs).toEqual(["Apps"]);
  expect(embedded()).toEqual([]);
});

test("an app that can't be loaded shows the reason, and opens when the server is available again", async () => {
  await go("#/exts/app/canteen");
  const alert = page.locator(".web-app [role=alert]");
  await alert.getByText("isn't available at the moment").waitFor();
  await alert.getByRole("button", { name: "Try again" }).click();
  await findFrame("canteen.html");

  server.control.rules.add({ on: "visit", do: "drop", times: 1 });
  const countVisits = () => server.control.arrived("visit").length;
  const before = countVisits();
  await go("#/exts/app/company-board");
  await expect.poll(countVisits).toBe(before + 1);
  server.control.refuseLogins(503);
  server.actions.cut("tom");
  await alert.getByText("You’re offline").waitFor();
  server.control.allowLogins();
  await findFrame("board.html");

  const isBroken = server.control.rules.add({ on: "backend", part: "request", do: "drop" });
  await go("#/exts/app/kanvo-integrated");
  await alert.getByText("EMPTY_RESPONSE").waitFor();
  isBroken();
  server.actions.cut("tom");
  await (await findFrame("projects/all.html")).getByText("#311").waitFor();
});
