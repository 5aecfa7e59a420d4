/** Time from "Join" until the conference page runs, compared with a window that only has this page. */
import { cpSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { startDevServer } from "@dev-server/server";
import { buildFolder } from "@root/scripts/build.mjs";
import { startApplication, waitFor } from "@tests/e2e/harness/application";
import { logInAs, openMainWindow } from "@tests/e2e/harness/main-window";
import type { Frame } from "playwright-core";
import { test } from "vitest";
import { medianOf, report } from "./ratio";

const ROUNDS = 9;

/**
 * Stands in for the window's built script. It only puts the conference page into a frame and
 * closes the window when that page says it is done, which gives the lowest time to compare with.
 */
const BARE_PAGE = `
  const { conference, currentUser } = opener.jitsimeetAPI;
  const frame = document.createElement("iframe");
  frame.src = "http://" + currentUser.conference.domain + "/" + conference.number;
  frame.allow = "camera; microphone";
  document.body.append(frame);
  addEventListener("message", ({ data }) => {
    if (data.includes("video-ready-to-close")) shellAPI.currentWindow.destroy();
  });
`;

/** Returns when the script of the conference page started. */
const readStart = (frame: Frame) =>
  frame.evaluate(() => {
    // The value is 0 until the document is parsed, and then 0 is returned instead of a time.
    // Afterwards the sum is a time since the epoch: an origin of 1,000,000 and 250 ms give
    // 1,000,250. That makes it comparable with a clock reading from another window.
    const [navigation] = performance.getEntriesByType("navigation");
    const { domInteractive = 0 } = navigation as PerformanceNavigationTiming;
    return domInteractive && performance.timeOrigin + domInteractive;
  });

test("a meeting opens quickly", async () => {
  const server = await startDevServer();
  const application = await startApplication();
  // Copies the built files, since the measurement replaces the window's script.
  const app = join(application.folder, "installation", "app");
  // Without the recursive option this removes a file or a link but refuses a real folder, so the
  // target of a link stays as it is.
  rmSync(app);
  cpSync(join(buildFolder, "app"), app, { recursive: true });
  const script = join(app, "dist", "jitsimeet.js");
  // The built script has to be read before the first joinMeeting, which overwrites the file.
  const scripts = { own: readFileSync(script), bare: BARE_PAGE };
  try {
    const main = await openMainWindow(application);
    await logInAs(main, server);
    await main.evaluate(() => {
      location.hash = "#/chats/recents/1&5";
    });

    // Writes the wanted script first, since the window reads it when it opens, then invites, joins
    // and leaves. It returns the milliseconds between the click and the parsed conference page.
    const joinMeeting = async (kind: keyof typeof scripts) => {
      writeFileSync(script, scripts[kind]);
      const about = ["default", "Speed", "", "", "", 0, "", true, true];
      server.actions.ask("robin", "conferencecreatedetached", ["1&5", [1], ...about]);
      const button = main.locator('[data-id="joinConference"]');
      await button.waitFor();
      // Click and clock reading share one call into the page, so no round trip comes between them.
      const begin = await button.evaluate((element: HTMLElement) => {
        element.click();
        return performance.timeOrigin + performance.now();
      });
      const page = await application.page("jitsimeet");
      const frame = await waitFor("the meeting", () =>
        page.frames().find((one) => one.url().startsWith(server.address)),
      );
      const start = await waitFor("the page", () => readStart(frame));
      // Listens before leaving, or the window could be gone before anybody waits for it.
      const closed = page.waitForEvent("close");
      await frame.evaluate(() => document.getElementById("leave")?.click());
      await closed;
      // The main window must have forgotten the old window before the next round opens another.
      await waitFor("the end", () => main.evaluate(() => !window.$hasChildWindow?.("jitsimeet")));
      return start - begin;
    };

    // One uncounted join with each script comes first. The counted ones alternate, so a slower
    // spell of the machine hits both kinds.
    await joinMeeting("bare");
    await joinMeeting("own");
    const [bare, own]: [number[], number[]] = [[], []];
    for (let round = 0; round < ROUNDS; round += 1) {
      bare.push(await joinMeeting("bare"));
      own.push(await joinMeeting("own"));
    }
    report("joining a meeting beside its page alone", medianOf(own) / medianOf(bare), 1.5);
  } finally {
    await application.stop();
    await server.stop();
  }
});
