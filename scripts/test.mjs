/**
 * The whole test run: types, lint, unit tests, both bundles, tests of the whole application.
 * Ends with one line that counts all of it.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { checks, runCheck } from "./check.mjs";
import { root, setUp } from "./setup.mjs";

const total = { passed: 0, failed: 0 };

function count(name, succeeded) {
  total[succeeded ? "passed" : "failed"] += 1;
  if (!succeeded) console.error(`✗ ${name}`);
}

/** Runs test projects; a runner that leaves no report, or fails without a failed test, counts as failed. */
async function runTests(name, args) {
  const folder = mkdtempSync(join(tmpdir(), "tavrix-report-"));
  const report = join(folder, "report.json");
  const child = spawn(
    "npx",
    [
      "vitest",
      "run",
      ...args,
      "--reporter=default",
      "--reporter=json",
      `--outputFile.json=${report}`,
    ],
    { cwd: root, stdio: "inherit" },
  );
  const [status] = await once(child, "exit");
  try {
    const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, "utf8"));
    total.passed += numPassedTests;
    total.failed += numFailedTests;
    if (status !== 0 && numFailedTests === 0) count(`${name} (the runner failed)`, false);
  } catch {
    count(`${name} (the runner left no report)`, false);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

async function build() {
  try {
    const { buildAll } = await import("./build.mjs");
    await buildAll({ electron: true });
    return true;
  } catch (error) {
    console.error(error);
    return false;
  }
}

await setUp();
const built = build();
for (const check of checks) count(check.name, await runCheck(check));
const isBuilt = await built;
count("bundles", isBuilt);
await runTests("unit tests", ["--project", "node", "--project", "page"]);
if (isBuilt) await runTests("application tests", ["--project", "application"]);
console.log(`${total.passed} passed, ${total.failed} failed`);
process.exitCode = total.failed === 0 ? 0 : 1;
