/** Time until the login form accepts input, compared with a page that has only one field. */
import { copyFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type Application, startApplication, waitFor } from "@tests/e2e/harness/application";
import { afterAll, beforeAll, expect, test } from "vitest";
import { buildBarePage, copyScripts } from "./bare-page";
import { medianOf, report } from "./ratio";

const ROUNDS = 9;

let application: Application;
let scripts = "";

beforeAll(async () => {
  application = await startApplication({ env: { PERF: "1" } });
  scripts = copyScripts(application);
  renameSync(join(scripts, "main.js"), join(scripts, "own.txt"));
  writeFileSync(join(scripts, "bare.txt"), await buildBarePage());
});
afterAll(() => application?.stop());

/** Reloads the window with this script. Returns the milliseconds until it is drawn and idle. */
async function measure(script: "own" | "bare"): Promise<number> {
  copyFileSync(join(scripts, `${script}.txt`), join(scripts, "main.js"));
  const page = await application.page();
  const before = await page.evaluate(() => performance.timeOrigin);
  await page.evaluate(() => void setTimeout(() => shellAPI.currentWindow.reload()));
  const read = (last: number) => {
    const [mark] = performance.getEntriesByName("uiRenderFinish");
    return performance.timeOrigin === last ? undefined : mark?.startTime;
  };
  // Fails while the page reloads.
  return waitFor("the page", () => page.evaluate(read, before).catch(() => undefined));
}

test("the login form appears soon after the start of the page", async () => {
  const own: number[] = [];
  const bare: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    bare.push(await measure("bare"));
    own.push(await measure("own"));
  }
  expect(await (await application.page()).locator("#account").isEnabled()).toBe(true);
  report("the login form beside a page with one field", medianOf(own) / medianOf(bare), 3);
});
