/**
 * Starts the application for development: installs missing packages, builds what has changed, opens a
 * virtual display if there is none, and starts the development chat server. Everything ends with the
 * client. While it runs, a second call only launches the program again.
 */
import { once } from "node:events";
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { buildAll, buildFolder, serverProgram } from "./build.mjs";
import { onStop, spawnBound, stopChild } from "./children.mjs";
import { openDisplay } from "./display.mjs";
import { withLock } from "./lock.mjs";
import { layOutInstallation } from "./run-folder.mjs";
import { root, setUp } from "./setup.mjs";

const options = process.argv.slice(2);
const isKit = options.includes("--kit");
const cache = join(root, ".cache");
const runningFile = join(cache, "running.json");

/** Returns the process id and display of a start that is still running, or null. */
function readRunningStart() {
  try {
    const running = JSON.parse(readFileSync(runningFile, "utf8"));
    process.kill(running.pid, 0);
    return running;
  } catch {
    return null;
  }
}

async function startServer() {
  const args = [serverProgram, "--data", join(cache, "server")];
  const server = spawnBound(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] });
  const lines = createInterface({ input: server.stdout });
  const [address] = await Promise.race([
    once(lines, "line"),
    once(server, "exit").then(() => {
      throw new Error("The development chat server could not be started.");
    }),
  ]);
  lines.on("line", (line) => console.log(`[server] ${line}`));
  console.log(`The chat server listens on ${address}`);
  return { address, stop: () => stopChild(server) };
}

/** At the first start, the login form is filled in with a test account. */
function configureClient(buildIn, address) {
  const configHome = process.env.XDG_CONFIG_HOME || join(homedir(), ".config");
  const isNew = !existsSync(join(configHome, "tavrix"));
  const defaultUser = { server: address, account: "mia", password: "tavrix" };
  const file = join(buildIn, "config.json");
  const config = existsSync(file) ? JSON.parse(readFileSync(file, "utf8")) : {};
  const ui = {
    ...config.ui,
    "mobile.getAppUrl": `${address}backend/mobile-app.html`,
    "exts.manualUrl": `${address}backend/packages.html`,
    ...(isNew && { defaultUser }),
  };
  writeFileSync(file, JSON.stringify({ ...config, ui }, null, 2));
}

async function prepare() {
  const running = readRunningStart();
  const installation = join(cache, "installation");
  if (!running) {
    await buildAll();
    // Earlier starts have changed these files.
    rmSync(join(installation, "build-in"), { recursive: true, force: true });
  }
  const { program, buildIn } = await layOutInstallation(installation);
  const stops = [];
  let display = process.env.DISPLAY ?? running?.display;
  if (!display) {
    const opened = await openDisplay();
    stops.push(opened.stop);
    display = opened.name;
    console.log(`No display here, so a virtual one was opened: ${display}`);
  }
  if (!running && !isKit) {
    writeFileSync(runningFile, JSON.stringify({ pid: process.pid, display }));
    stops.unshift(async () => rmSync(runningFile, { force: true }));
    const server = await startServer();
    stops.unshift(server.stop);
    configureClient(buildIn, server.address);
  }
  return { program, display, stops };
}

async function main() {
  await setUp("start");
  if (options.includes("--electron")) {
    await buildAll({ electron: true });
    console.log(`Bundled for Electron's program: electron ${join(buildFolder, "app")}`);
    return 0;
  }

  mkdirSync(cache, { recursive: true });
  // A second call waits until the first one's server runs.
  const { program, display, stops } = await withLock(join(cache, "start.lock"), prepare);
  const client = spawnBound(program, options, {
    stdio: "inherit",
    env: {
      ...process.env,
      DISPLAY: display,
      TAVRIX_NODE: process.execPath,
      // Has its own data, so that it opens beside the client and doesn't change its settings.
      ...(isKit && { BROWSER_URL_PARAMS: "ENTRY=kit", XDG_CONFIG_HOME: join(cache, "kit") }),
    },
  });
  // The client ends first, because its pages need the display until they have saved their data.
  onStop(() => client.kill("SIGTERM"));
  const [status] = await once(client, "exit");
  for (const stop of stops) await stop();
  return status ?? 1;
}

process.exitCode = await main();
