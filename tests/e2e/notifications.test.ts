/** Desktop notifications, received by a notification service of the test. */
import { fileURLToPath } from "node:url";
import { openSessionBus, type TestBus } from "@host/testing/session-bus";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication } from "./harness/application";
import { bundleForPage, loadIntoPage } from "./harness/modules";
import { signalProcesses } from "./harness/processes";

const path = "/org/freedesktop/Notifications";
const name = "org.freedesktop.Notifications";

let bus: TestBus;
let application: Application;
const asked: unknown[][] = [];

beforeAll(async () => {
  bus = await openSessionBus();
  const { desktop } = bus;
  const service = {
    GetCapabilities: () => ["body", "actions", "body-markup"],
    Notify: (...message: unknown[]) => {
      // So that the reply and the click arrive together, as they do when the application is busy.
      signalProcesses(application, "SIGSTOP");
      return asked.push(message);
    },
    CloseNotification: () => {},
  };
  const methods = {
    GetCapabilities: ["", "as"],
    Notify: ["susssasa{sv}i", "u"],
    CloseNotification: ["u", ""],
  } satisfies Record<string, [string, string]>;
  desktop.offer(path, service, { name, methods });
  await desktop.requestName(name);
  const env = { BROWSER_URL_PARAMS: "ENTRY=blank", DBUS_SESSION_BUS_ADDRESS: bus.address };
  application = await startApplication({ env });
});
afterAll(async () => {
  await application?.stop();
  bus?.stop();
});

test("a notification shows the original text and the application's name, and can be clicked", async () => {
  const page = await application.page();
  const harness = fileURLToPath(new URL("./harness/desktop-page.ts", import.meta.url));
  await loadIntoPage(page, await bundleForPage(harness));
  const isShown = page.evaluate(async () => {
    const told: string[] = [];
    Object.assign(window, { told });
    const notification = await desktopPage.notify.showNotification({
      title: "Mia <mia@here>",
      body: "a < b && <i>c</i>",
      icon: "media/img/icon.png",
      click: () => told.push("click"),
    });
    notification.onclose = () => told.push("close");
  });
  await expect.poll(() => asked.length).toBe(1);
  const [program, , , title, body, , hints] = asked[0] ?? [];
  expect([program, title, body]).toEqual([
    "tavrix",
    "Mia <mia@here>",
    "a &lt; b &amp;&amp; &lt;i&gt;c&lt;/i&gt;",
  ]);
  expect(JSON.stringify(hints)).toContain("[128,128,512,true,8,4,");

  bus.desktop.tell(path, name, "ActionInvoked", "us", 1, "default");
  bus.desktop.tell(path, name, "NotificationClosed", "uu", 1, 2);
  // The bus replies after it has passed the signals on.
  await bus.desktop.offers({ name });
  signalProcesses(application, "SIGCONT");
  await isShown;
  await expect
    .poll(() => page.evaluate(() => Reflect.get(window, "told")))
    .toEqual(["click", "close"]);
});
