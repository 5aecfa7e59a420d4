/** Start and login of people who have no packages, compared with a client without the runtime for them. */
import { copyFileSync, cpSync, renameSync } from "node:fs";
import { join } from "node:path";
import { type DevServer, startDevServer } from "@dev-server/server";
import { buildPages } from "@root/scripts/build.mjs";
import { type Application, startApplication, waitFor } from "@tests/e2e/harness/application";
import { openMainWindow } from "@tests/e2e/harness/main-window";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { copyScripts } from "./bare-page";
import { report, undisturbed } from "./ratio";

const ROUNDS = 21;
const FILES = ["main.js", "main.css"];

let server: DevServer;
let application: Application;
let scripts = "";

/**
 * Replaces the runtime by an empty module. With "pre" it sees the import before ordinary plugins
 * can resolve it to the real file, and the "\0" at the start of the id is the convention that
 * keeps other plugins from treating it as a path.
 */
const withoutRuntime = {
  name: "without-runtime",
  enforce: "pre",
  resolveId: (id: string) => (id === "@/exts/runtime" ? "\0without-runtime" : undefined),
  load: (id: string) => (id === "\0without-runtime" ? "export {};" : undefined),
};

beforeAll(async () => {
  server = await startDevServer({ port: 0 });
  application = await startApplication({ env: { PERF: "1" } });
  scripts = copyScripts(application);
  const others = join(application.folder, "without");
  // Otherwise React would be built for development.
  vi.stubEnv("NODE_ENV", "production");
  await buildPages(others, [withoutRuntime]);
  vi.unstubAllEnvs();
  // Both builds lie side by side under prefixed names, and measure copies one pair over the plain
  // names. Switching the variant thus needs no new build.
  for (const file of FILES) {
    renameSync(join(scripts, file), join(scripts, `with-${file}`));
    renameSync(join(others, file), join(scripts, `without-${file}`));
  }
  cpSync(join(others, "parts"), join(scripts, "parts"), { recursive: true });
});
afterAll(async () => {
  await application?.stop();
  await server?.stop();
});

interface Times {
  /** Milliseconds until the login form is drawn. */
  readonly start: number;
  /** Milliseconds from the login until the chat list is visible. */
  readonly login: number;
}

async function measure(variant: "with" | "without"): Promise<Times> {
  // The files must be in place before the reload, which is what makes the page read them.
  for (const file of FILES) copyFileSync(join(scripts, `${variant}-${file}`), join(scripts, file));
  const old = await application.page();
  // Every document has its own time origin, so this value tells the old page from the reloaded
  // one.
  const before = await old.evaluate(() => performance.timeOrigin);
  // The timeout lets this call return before the page it runs in goes away.
  await old.evaluate(() => void setTimeout(() => shellAPI.currentWindow.reload()));
  // Gives nothing while the old document is still there, as its mark would be taken for the new
  // one. The start time of a mark counts from the time origin, so it is already the duration of
  // the start.
  const read = (last: number) => {
    const [mark] = performance.getEntriesByName("uiRenderFinish");
    return performance.timeOrigin === last ? undefined : mark?.startTime;
  };
  // Fails while the page reloads.
  const start = await waitFor("the page", () => old.evaluate(read, before).catch(() => undefined));
  const page = await openMainWindow(application);
  // Makes sure that the intended build was loaded, because a mix-up would otherwise yield a
  // plausible ratio near 1.
  expect(await page.evaluate(() => "ExtsRuntime" in globalThis)).toBe(variant === "with");
  server.actions.write("mia", "1&tavobot", "packages none", { type: "botcommand" });
  const login = await page.evaluate(async (address) => {
    const begin = performance.now();
    // The login isn't awaited, since the end of the measurement is the first chat item with a
    // height. A missing item gives undefined and a hidden one 0, and both keep the loop going.
    void $server.login({ server: address, account: "mia", authKey: "tavrix" });
    while (!document.querySelector<HTMLElement>(".app-menu-chat-item")?.offsetHeight) {
      await new Promise(requestAnimationFrame);
    }
    return performance.now() - begin;
  }, server.address);
  // Returns the client to the logged-out state that the next round expects.
  await page.evaluate(() => $server.logout());
  return { start, login };
}

test("start and login without extensions", async () => {
  const [own, base]: [Times[], Times[]] = [[], []];
  // One discarded run of each variant comes first, then 21 alternating pairs are measured.
  await measure("with");
  await measure("without");
  for (let round = 0; round < ROUNDS; round++) {
    base.push(await measure("without"));
    own.push(await measure("with"));
  }
  for (const name of ["start", "login"] as const) {
    const [ownTime, baseTime] = [own, base].map((times) =>
      undisturbed(times.map((time) => time[name])),
    );
    console.log(`${name}: ${baseTime?.toFixed()} → ${ownTime?.toFixed()} ms`);
    // The bound of 1.1 allows the runtime a tenth more time: 440 ms beside 400 ms would just reach
    // it.
    report(
      `the ${name} beside a client without the runtime`,
      Number(ownTime) / Number(baseTime),
      1.1,
    );
  }
});
