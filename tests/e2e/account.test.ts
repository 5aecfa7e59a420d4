/** People look after their own account: details, password, settings. */
import { digest } from "@dev-server/company/people";
import { type DevServer, startDevServer } from "@dev-server/server";
import { ownAddress } from "@dev-server/testing/loopback";
import { askServerInfo, Peer } from "@dev-server/testing/peer";
import jsQR from "jsqr";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { type Application, startApplication } from "./harness/application";
import { setClock } from "./harness/clock";
import { logInAs, openMainWindow } from "./harness/main-window";

let server: DevServer;
let application: Application;
let page: Page;

/** Everything that was written to the console, with the contents of objects. */
const written: Promise<unknown>[] = [];

const menuItem = (name: string) => page.getByRole("menuitem", { name, exact: true });

async function openUserMenu(): Promise<void> {
  await page.locator(".app-nav-user > :first-child").click();
  await menuItem("Log out").waitFor();
}

async function choose(name: string): Promise<void> {
  await openUserMenu();
  await menuItem(name).click();
}

/** Not one that is disappearing, which can take longer than the next one is open. */
const dialog = () => page.locator("[role=dialog].in");
const press = (name: string) => dialog().getByRole("button", { name, exact: true }).click();

beforeAll(async () => {
  server = await startDevServer({ host: ownAddress });
  // Installations can contain null for any setting.
  const ui = { defaultLang: "en", "hotkey.sendMessageOptions": null };
  application = await startApplication({ config: { ui, system: { "socket.timeout": null } } });
  page = await openMainWindow(application);
  page.on("console", (message) => {
    written.push(Promise.resolve(message.text()));
    for (const arg of message.args()) written.push(arg.jsonValue().catch(() => ""));
  });
  await logInAs(page, server);
});

afterEach(() => {
  server.control.rules.clear();
  expect(server.control.wrong()).toEqual([]);
});

afterAll(async () => {
  await application?.stop();
  await server?.stop();
});

test("changing the phone number in English keeps the Chinese name, and typed text isn't lost", async () => {
  await openUserMenu();
  await page.locator(".app-user-profile-menu-name").click();
  await press("Edit profile");
  const phone = dialog().getByLabel("Phone");
  await phone.fill("555");
  await press("Save");
  await dialog().getByText("Check the phone number.").waitFor();
  await phone.fill("010-12345678");

  const logins = server.control.arrived("userlogin").length;
  server.actions.cut("mia");
  await expect.poll(() => server.control.arrived("userlogin").length).toBe(logins + 1);
  await expect.poll(() => page.evaluate(() => $profile.user?.statusName)).toBe("online");
  const message = "Nobody changes anything today.";
  server.control.rules.add({ on: "userupdate", part: "request", do: "fail", message, times: 1 });
  await press("Save");
  await dialog().getByText(message).waitFor();
  expect(await phone.inputValue()).toBe("010-12345678");

  await press("Save");
  await page.getByText("Profile saved").waitFor();
  await dialog().waitFor({ state: "detached" });
  const ids = server.actions.ask("tom", "usersearch", ["mia@example.com", {}, true]);
  const found = server.actions.ask("tom", "usergetlist", [ids]);
  expect(found).toMatchObject([{ account: "mia", realname: "林米娅", phone: "010-12345678" }]);
});

test("settings apply immediately, only changed ones are uploaded, and shortcuts are disabled while they are edited", async () => {
  const registered = () =>
    page.evaluate(() =>
      Promise.all(["Ctrl+Alt+X", "Ctrl+Alt+Q"].map(shellAPI.globalShortcutIsRegistered)),
    );
  const uploads = () =>
    server.control.arrived("usersyncsettings").flatMap(({ params }) => {
      const [, settings] = params as readonly unknown[];
      return typeof settings === "object" ? [Object.keys(settings ?? {})] : [];
    });
  await expect.poll(registered).toEqual([true, false]);
  server.control.forget();

  await choose("Settings");
  await expect.poll(registered).toEqual([false, false]);
  await dialog().getByLabel("Show or hide the window").press("Control+Alt+Q");
  await dialog().getByLabel("When I click the close button").selectOption("Minimize");
  await dialog().getByLabel("Zoom").fill("1.2");
  await press("Save");
  await expect.poll(registered).toEqual([false, true]);
  expect(await page.evaluate(() => document.documentElement.style.zoom)).toBe("1.2");
  await expect.poll(uploads).toEqual([["ui.app.onClose", "shortcut.focusWindow"]]);

  await choose("Settings");
  await press("Restore defaults");
  await press("Cancel");
  await expect.poll(registered).toEqual([false, true]);
  expect(await page.evaluate(() => $profile.userConfig?.appCloseOption)).toBe("minimize");

  await choose("Settings");
  await page.evaluate(() => $server.logout());
  await press("Cancel");
  await dialog().waitFor({ state: "detached" });
  await expect.poll(registered).toEqual([false, false]);
});

/** What a phone's camera would read. */
async function scan(picture: Buffer): Promise<string> {
  const { data, width, height } = await page.evaluate(async (source) => {
    const image = new Image();
    image.src = `data:image/png;base64,${source}`;
    await image.decode();
    const { naturalWidth: width, naturalHeight: height } = image;
    const canvas = new OffscreenCanvas(width, height).getContext("2d");
    canvas?.drawImage(image, 0, 0);
    return { data: [...(canvas?.getImageData(0, 0, width, height).data ?? [])], width, height };
  }, picture.toString("base64"));
  return jsQR(Uint8ClampedArray.from(data), width, height)?.data ?? "";
}

test("a phone can log in with the displayed code, also if this computer's clock is wrong", async () => {
  await setClock(page, 3_600_000);
  await logInAs(page, server);
  await choose("Log in on your phone");
  const card = dialog().locator("svg").first();
  await card.waitFor();
  const code = new URL(await scan(await card.screenshot()));
  const key = code.password.replace("~0", "");
  expect(code.href).toBe(`${server.address.replace("//", `//mia:${key}~0@`)}#tavo`);
  // The code expires soon.
  const login = { account: "mia", device: "mobile" };
  expect((await askServerInfo(server.address, login, key)).status).toBe(200);
  const texts = [await page.content(), JSON.stringify(await Promise.all(written))];
  expect(texts.some((text) => text.includes(key))).toBe(false);

  // The dialog closes soon after that.
  const [phone] = await Promise.all([
    Peer.logIn(server.address, login),
    dialog().getByText("You’re logged in on your phone.").waitFor(),
  ]);
  await dialog().waitFor({ state: "detached" });
  await phone.leave();
});

test("a new password works at the next login, and never appears in the console", async () => {
  const password = "Sesam-öffne-dich";
  await choose("Change password");
  await dialog().getByLabel("New password", { exact: true }).fill(password);
  await dialog().getByLabel("Repeat new password").fill(password);
  await dialog().getByLabel("Repeat new password").press("Enter");
  await page.getByText("Password changed").waitFor();
  await expect(Peer.logIn(server.address, { account: "mia", device: "web" })).rejects.toThrow();
  const again = await Peer.logIn(server.address, { account: "mia", password, device: "web" });
  await again.leave();
  const log = JSON.stringify(await Promise.all(written));
  const found = ["userupdate", password, digest(password)].filter((text) => log.includes(text));
  expect(found).toEqual(["userupdate"]);
});
