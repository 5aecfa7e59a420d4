/**
 * Runs all checks: types, lint, unit tests, both builds, and tests of the whole application. The output
 * ends with the names of those that failed and the total numbers.
 */
import { once } from "node:events";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { checks, runCheck } from "./check.mjs";
import { onStop, spawnBound, stopChild } from "./children.mjs";
import { root, setUp } from "./setup.mjs";

let passed = 0;
const failed = [];

function count(name, succeeded) {
  if (succeeded) passed += 1;
  else failed.push(name);
}

let runner = null;

const folderOf = (id) => join(tmpdir(), `tavrix-run-${id}`);

/** Creates a folder for all temporary files, and removes those of runs that were killed. */
function makeFolder() {
  for (const name of readdirSync(tmpdir())) {
    const id = /^tavrix-run-(\d+)$/.exec(name)?.[1];
    if (id && !existsSync(`/proc/${id}`)) rmSync(folderOf(id), { recursive: true, force: true });
  }
  const folder = folderOf(process.pid);
  mkdirSync(folder, { recursive: true });
  process.on("exit", () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  return folder;
}

/** Runs test projects. Also counts a failure if the runner itself fails or writes no report. */
async function runTests(name, projects) {
  const report = join(folder, `${projects[0]}.json`);
  const args = [
    "run",
    ...projects.map((project) => `--project=${project}`),
    "--reporter=default",
    "--reporter=json",
    `--outputFile.json=${report}`,
  ];
  runner = spawnBound(join(root, "node_modules/.bin/vitest"), args, {
    cwd: root,
    stdio: "inherit",
    env: { ...process.env, TMPDIR: folder },
  });
  const [status] = await once(runner, "exit");
  try {
    const { testResults, numPassedTests } = JSON.parse(readFileSync(report, "utf8"));
    const broken = testResults
      .flatMap(({ assertionResults }) => assertionResults)
      .filter((test) => test.status === "failed");
    passed += numPassedTests;
    failed.push(...broken.map(({ fullName }) => fullName));
    if (status !== 0 && broken.length === 0) count(`${name} (the runner failed)`, false);
  } catch {
    count(`${name} (the runner left no report)`, false);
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

onStop(async () => {
  if (runner) await stopChild(runner, 10_000);
  process.exit(1);
});
await setUp("test");
const folder = makeFolder();
const built = build();
for (const check of checks) count(check.name, await runCheck(check));
const isBuilt = await built;
count("bundles", isBuilt);
await runTests("unit tests", ["node", "page"]);
if (isBuilt) await runTests("application tests", ["application"]);
for (const name of failed) console.log(`✗ ${name}`);
console.log(`${passed} passed, ${failed.length} failed`);
process.exitCode = failed.length === 0 ? 0 : 1;
