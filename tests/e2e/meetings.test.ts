/** Video calls between two clients, also with lost connections. */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type DevServer, startDevServer } from "@dev-server/server";
import { findBrowser } from "@host/engine/program";
import type { Frame, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";
import { logInAs, openChat, openMainWindow, tabTo } from "./harness/main-window";

interface Client {
  readonly application: Application;
  readonly page: Page;
}

const folder = mkdtempSync(join(tmpdir(), "tavrix-meeting-"));

let server: DevServer;
let browser: string;
let mia: Client;
let tom: Client;

/** Returns a browser with a fake camera and microphone, which shares the screen without asking. */
function createBrowser(): string {
  const path = join(folder, "browser");
  const switches = "--use-fake-device-for-media-stream --auto-select-desktop-capture-source=Entire";
  writeFileSync(path, `#!/bin/sh\nexec "${findBrowser()}" ${switches} "$@"\n`);
  chmodSync(path, 0o755);
  return path;
}

async function logIn(page: Page, account: string): Promise<void> {
  await logInAs(page, server, account);
  await openChat(page, "1&2");
}

async function start(account: string, after?: Application): Promise<Client> {
  const application = await startApplication({
    env: { TAVRIX_BROWSER: browser },
    config: { ui: { defaultLang: "en" } },
    ...(after && { after }),
  });
  const page = await openMainWindow(application);
  await logIn(page, account);
  return { application, page };
}

beforeAll(async () => {
  server = await startDevServer();
  browser = createBrowser();
  [mia, tom] = await Promise.all([start("mia"), start("tom")]);
});
afterAll(async () => {
  await Promise.all([mia, tom].map((client) => client?.application.stop()));
  await server.stop();
  rmSync(folder, { recursive: true, force: true });
});

/** Button on the card of a call, unless the card is fading out. */
const JOIN = '.display-stage-shown [data-id="joinConference"]';

const call = ({ page }: Client) =>
  page.click('[data-id="create-conference"][data-hint="Start meeting"]:visible');

/** Returns the frame with the conference page. */
async function findMeeting({ application }: Client): Promise<Frame> {
  const page = await application.page("jitsimeet");
  return waitFor("the meeting", () => page.frames()[1]);
}

/** Returns the widths of the playing videos, the user's own one first. */
const seePictures = async (client: Client) =>
  (await findMeeting(client)).evaluate(() =>
    Array.from(document.querySelectorAll("video"), ({ currentTime, videoWidth }) =>
      currentTime > 0 ? videoWidth : 0,
    ),
  );

const statusOf = ({ page }: Client) => page.evaluate(() => $profile.user?.statusName);

const expectStatus = (name: string, ...clients: Client[]) =>
  expect.poll(() => Promise.all(clients.map(statusOf))).toEqual(clients.map(() => name));

test("Mia calls Tom, they see each other, and she shares her screen", async () => {
  await call(mia);
  await tom.page.click(JOIN);
  await expect.poll(() => seePictures(tom)).toEqual([640, 640]);
  await expect.poll(() => seePictures(mia)).toEqual([640, 640]);
  await expectStatus("meeting", mia, tom);
  await (await findMeeting(mia)).click("#share");
  await expect.poll(async () => (await seePictures(tom))[1]).toBeGreaterThan(640);
  expect(await tom.page.locator(JOIN).count()).toBe(0);
});

/** Requests the screens that can be shared, as the conference page does. */
const askForScreens = (frame: Frame) =>
  frame.evaluate(
    () =>
      new Promise<{ thumbnail: { dataUrl: string } }[]>((resolve) => {
        addEventListener("message", ({ data }) => {
          const { params } = JSON.parse(data);
          if (params.id === 7) resolve(params.result.sources);
        });
        const options = { types: ["screen"], thumbnailSize: { width: 64, height: 64 } };
        const data = { name: "_request-desktop-sources", options };
        const message = { method: "message", params: { type: "request", id: 7, data } };
        const scope = "jitsi_meet_external_api_0";
        parent.postMessage(JSON.stringify({ postis: true, scope, ...message }), "*");
      }),
  );

test("the meeting page can offer screens to share, but F5 and links never replace it", async () => {
  const frame = await findMeeting(mia);
  const [screen] = await askForScreens(frame);
  expect(screen?.thumbnail.dataUrl).toMatch(/^data:image\/png/);
  await mia.page.evaluate(() => {
    Object.assign(window, { opened: [] });
    $platform.modules.ui.openExternal = async (url) => Reflect.get(window, "opened").push(url);
  });
  await frame.evaluate(() => {
    const link = Object.assign(document.createElement("a"), { id: "link", target: "_blank" });
    Object.assign(link, { href: "https://example.com/agenda", textContent: "Agenda" });
    document.querySelector("footer")?.append(link);
  });
  await frame.click("#link");
  await frame.press("#mute", "F5");
  const readOpened = () => mia.page.evaluate(() => Reflect.get(window, "opened"));
  await expect.poll(readOpened).toEqual(["https://example.com/agenda"]);
  expect(await frame.locator("#link").count()).toBe(1);
});

/** Drops the connection, and waits until the client has reconnected. */
async function cutLine(account: string): Promise<void> {
  const countLogins = () => server.control.arrived("userlogin").length;
  const before = countLogins();
  server.actions.cut(account);
  await expect.poll(countLogins).toBeGreaterThan(before);
}

test("a lost connection doesn't close the meeting or remove its participants", async () => {
  await cutLine("mia");
  await expectStatus("meeting", mia, tom);
  expect(await seePictures(mia)).toHaveLength(2);
});

test("the close button asks for confirmation, leaving doesn't, and the previous status is restored", async () => {
  const [window, other] = await Promise.all(
    [mia, tom].map(({ application }) => application.page("jitsimeet")),
  );
  const closed = other?.waitForEvent("close");
  await (await findMeeting(tom)).click("#leave");
  await closed;
  await expectStatus("online", tom);
  await window?.click("#cls-window-btn");
  await mia.application.answer("OK");
  await expectStatus("online", mia);
  const isOver = () => server.actions.ask("mia", "conferencegetlastopenbychat", ["1&2"]);
  await expect.poll(isOver).toBe(null);
});

test("a call continues to ring after a lost connection, and stops when the caller cancels", async () => {
  await call(mia);
  const card = tom.page.locator(JOIN);
  await card.waitFor();
  await cutLine("tom");
  await expectStatus("online", tom);
  expect(await card.count()).toBe(1);
  await (await findMeeting(mia)).click("#leave");
  await card.waitFor({ state: "detached" });
});

const absences: Record<string, () => Promise<void>> = {
  async "logs out"() {
    await tom.page.evaluate(() => $server.logout());
    await logIn(tom.page, "tom");
  },
  async "is killed"() {
    tom.application.process.kill("SIGKILL");
    await tom.application.ended();
    tom = await start("tom", tom.application);
  },
};

test.each(Object.keys(absences))(
  "if Tom's client %s and comes back without rejoining, the next call rings",
  async (way) => {
    await call(mia);
    await tom.page.click(JOIN);
    await findMeeting(tom);
    await absences[way]?.();
    await (await findMeeting(mia)).click("#leave");
    await call(mia);
    await tom.page.locator(JOIN).waitFor();
    await (await findMeeting(mia)).click("#leave");
    await expectStatus("online", mia, tom);
  },
);

test("a meeting with a password opens without asking for it, and closes when somebody ends it", async () => {
  const about = ["default", "Salaries", "2468", "", "", 0, "", true, true];
  const made = server.actions.ask("tom", "conferencecreatedetached", ["1&2", [1], ...about]);
  await mia.page.click(JOIN);
  await expect.poll(() => seePictures(mia)).toEqual([640]);
  const closed = (await mia.application.page("jitsimeet")).waitForEvent("close");
  server.actions.ask("tom", "conferenceclose", [(made as { number: string }).number]);
  await closed;
  await expectStatus("online", mia);
});

test("Robin calls back, and the call can be answered with the keyboard", async () => {
  await mia.page.evaluate(() => {
    location.hash = "#/chats/recents/1&5";
  });
  await mia.page.locator(".ProseMirror:visible").click();
  await mia.page.keyboard.type("call");
  await mia.page.keyboard.press("Enter");
  await mia.page.locator(JOIN).waitFor();
  await tabTo(mia.page, JOIN);
  await mia.page.keyboard.press("Enter");
  const robin = (await findMeeting(mia)).getByText("Robin");
  await robin.waitFor();
  await (await findMeeting(mia)).click("#leave");
  await expectStatus("online", mia);
});

test("a logout closes the meeting window", async () => {
  await call(mia);
  const closed = (await mia.application.page("jitsimeet")).waitForEvent("close");
  await mia.page.evaluate(() => $server.logout());
  await closed;
});
