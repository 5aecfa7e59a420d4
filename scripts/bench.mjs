/** Runs the measurements, or those whose file name holds the given word. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { buildAll } from "./build.mjs";
import { root, setUp } from "./setup.mjs";

await setUp();
await buildAll();
const child = spawn(
  "npx",
  ["vitest", "run", "--project", "bench", "--project", "bench-page", ...process.argv.slice(2)],
  { cwd: root, stdio: "inherit", env: { ...process.env, TAVRIX_BENCH: "1" } },
);
const [status] = await once(child, "exit");
process.exitCode = status ?? 1;
