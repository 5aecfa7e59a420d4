/** Starts the development chat server alone; the first line it prints is its address. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { buildAll, buildFolder } from "./build.mjs";
import { setUp } from "./setup.mjs";

await setUp();
await buildAll();
const program = join(buildFolder, "dev-server", "server.mjs");
const server = spawn(process.execPath, [program, ...process.argv.slice(2)], { stdio: "inherit" });
for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => server.kill(signal));
const [status] = await once(server, "exit");
process.exitCode = status ?? 1;
