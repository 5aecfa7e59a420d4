/** Types and lint rules, in seconds. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { pathToFileURL } from "node:url";
import { root, setUp } from "./setup.mjs";

export const checks = [
  { name: "types", command: "npx", args: ["tsc", "--noEmit"] },
  { name: "lint", command: "npx", args: ["biome", "check", "--max-diagnostics=50", "."] },
];

/** @returns {Promise<boolean>} whether the command succeeded */
export async function runCheck({ command, args }) {
  const child = spawn(command, args, { cwd: root, stdio: "inherit" });
  const [status] = await once(child, "exit");
  return status === 0;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  await setUp();
  const results = await Promise.all(checks.map(runCheck));
  process.exitCode = results.every(Boolean) ? 0 : 1;
}
