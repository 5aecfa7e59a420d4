/** Time until the login form accepts input, compared with a page that has only one field. */
import { copyFileSync, cpSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { buildFolder } from "@root/scripts/build.mjs";
import { type Application, startApplication, waitFor } from "@tests/e2e/harness/application";
import { build } from "esbuild";
import { afterAll, beforeAll, expect, test } from "vitest";
import { medianOf, report } from "./ratio";

const BARE_PAGE = `
  import { createRoot } from "react-dom/client";
  const holder = document.getElementById("app-container");
  createRoot(holder).render(<input id="account" autoFocus />);
  requestIdleCallback(() => {
    document.getElementById("loading").remove();
    performance.mark("uiRenderFinish");
  });
`;
const ROUNDS = 9;

let application: Application;
let scripts = "";

beforeAll(async () => {
  application = await startApplication({ env: { PERF: "1" } });
  // Copies the built files, since the measurement replaces the window's script.
  const app = join(application.folder, "installation", "app");
  rmSync(app);
  cpSync(join(buildFolder, "app"), app, { recursive: true });
  scripts = join(app, "dist");
  renameSync(join(scripts, "main.js"), join(scripts, "own.txt"));
  const bare = await build({
    stdin: { contents: BARE_PAGE, loader: "tsx", resolveDir: process.cwd() },
    bundle: true,
    minify: true,
    format: "esm",
    jsx: "automatic",
    define: { "process.env.NODE_ENV": '"production"' },
    write: false,
  });
  writeFileSync(join(scripts, "bare.txt"), bare.outputFiles[0]?.text ?? "");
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

test("the login form is there soon after the page began", async () => {
  const own: number[] = [];
  const bare: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    bare.push(await measure("bare"));
    own.push(await measure("own"));
  }
  expect(await (await application.page()).locator("#account").isEnabled()).toBe(true);
  report("the login form beside a page with one field", medianOf(own) / medianOf(bare), 3);
});
