/** Runs all measurements, or those whose file name contains the given word. */
import { once } from "node:events";
import { join } from "node:path";
import { buildAll } from "./build.mjs";
import { onStop, spawnBound } from "./children.mjs";
import { root, setUp } from "./setup.mjs";

await setUp("test");
await buildAll();
const runner = spawnBound(
  join(root, "node_modules/.bin/vitest"),
  ["run", "--silent=false", "--project=bench", "--project=bench-page", ...process.argv.slice(2)],
  { cwd: root, stdio: "inherit" },
);
onStop(() => runner.kill("SIGTERM"));
const [status] = await once(runner, "exit");
process.exitCode = status ?? 1;
