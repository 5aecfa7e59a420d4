/** Checks types and lint rules. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { root, setUp } from "./setup.mjs";

export const checks = [
  { name: "types", command: "tsc", args: ["--noEmit"] },
  { name: "lint", command: "biome", args: ["check", "--max-diagnostics=50", "."] },
];

/** @returns {Promise<boolean>} whether the command succeeded */
export async function runCheck({ command, args }) {
  const program = join(root, "node_modules/.bin", command);
  const [status] = await once(spawn(program, args, { cwd: root, stdio: "inherit" }), "exit");
  return status === 0;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  await setUp("build");
  const results = await Promise.all(checks.map(runCheck));
  process.exitCode = results.every(Boolean) ? 0 : 1;
}
