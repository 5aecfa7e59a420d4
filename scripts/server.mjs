/** Starts only the development chat server. The first line of its output is its address. */
import { once } from "node:events";
import { buildServer, serverProgram } from "./build.mjs";
import { onStop, spawnBound } from "./children.mjs";
import { setUp } from "./setup.mjs";

await setUp("build");
await buildServer();
const args = [serverProgram, ...process.argv.slice(2)];
const server = spawnBound(process.execPath, args, { stdio: "inherit" });
onStop(() => server.kill("SIGTERM"));
const [status] = await once(server, "exit");
process.exitCode = status ?? 1;
