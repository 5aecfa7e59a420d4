/**
 * Starts the application for development: sets up the machine, builds what changed, opens a
 * display where there is none, brings up the development chat server, and ends all of it with the
 * client. A second start beside it only launches the program again, as a person would.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { buildAll, buildFolder } from "./build.mjs";
import { spawnBound, stopChild } from "./children.mjs";
import { openDisplay } from "./display.mjs";
import { layOutInstallation } from "./run-folder.mjs";
import { root, setUp } from "./setup.mjs";

const options = process.argv.slice(2);
const cache = join(root, ".cache");
const runningFile = join(cache, "running.json");

/** What the first start left for those beside it: its display, while its process lives. */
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
  const program = join(buildFolder, "dev-server", "server.mjs");
  const server = spawnBound(process.execPath, [program, "--data", join(cache, "server")], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  const lines = createInterface({ input: server.stdout });
  const [address] = await Promise.race([
    once(lines, "line"),
    once(server, "exit").then(() => {
      throw new Error("The development chat server could not be started.");
    }),
  ]);
  lines.on("line", (line) => console.log(`[server] ${line}`));
  console.log(`The chat server listens on ${address}; log in as mia with the password tavrix.`);
  return { address, stop: () => stopChild(server) };
}

/** A newcomer finds the form filled in; whoever has used the client before finds their own accounts. */
function offerFirstLogin(buildIn, address) {
  const configHome = process.env.XDG_CONFIG_HOME || join(homedir(), ".config");
  const isNewcomer = !existsSync(join(configHome, "tavrix"));
  const file = join(buildIn, "config.json");
  const { ui, ...config } = existsSync(file) ? JSON.parse(readFileSync(file, "utf8")) : {};
  // What an earlier start offered is gone with its server.
  const { defaultUser: _, ...others } = ui ?? {};
  const defaultUser = { server: address, account: "mia", password: "tavrix" };
  const offered = isNewcomer ? { ...others, defaultUser } : others;
  writeFileSync(file, JSON.stringify({ ...config, ui: offered }, null, 2));
}

async function main() {
  await setUp();
  const withElectron = options.includes("--electron");
  await buildAll({ electron: withElectron });
  if (withElectron) {
    console.log(`Bundled for Electron's program: electron ${join(buildFolder, "app")}`);
    return 0;
  }

  const running = readRunningStart();
  const { program, buildIn } = await layOutInstallation(join(cache, "installation"));
  const stops = [];
  let display = process.env.DISPLAY ?? running?.display;
  if (!display) {
    const opened = await openDisplay();
    stops.push(opened.stop);
    display = opened.name;
    console.log(`No display here, so a virtual one was opened: ${display}`);
  }
  if (!running) {
    mkdirSync(cache, { recursive: true });
    writeFileSync(runningFile, JSON.stringify({ pid: process.pid, display }));
    stops.unshift(async () => rmSync(runningFile, { force: true }));
    if (!options.includes("--kit")) {
      const server = await startServer();
      stops.unshift(server.stop);
      offerFirstLogin(buildIn, server.address);
    }
  }

  const client = spawn(program, options, {
    stdio: "inherit",
    env: {
      ...process.env,
      DISPLAY: display,
      TAVRIX_NODE: process.execPath,
      ...(options.includes("--kit") && { BROWSER_URL_PARAMS: "ENTRY=kit" }),
    },
  });
  // Ctrl+C reaches the client too: it quits in order, and this process waits for it.
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"])
    process.on(signal, () => client.kill(signal));
  const [status] = await once(client, "exit");
  for (const stop of stops) await stop();
  return status ?? 1;
}

process.exitCode = await main();
