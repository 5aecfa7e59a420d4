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
const repeated = [];
/** Of more broken files, none is run again: the change is broken, not the machine busy. */
const MOST_REPEATED = 3;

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

const isBroken = ({ status }) => status === "failed";

/** Returns the names of a file's failed tests, or its own if it couldn't be loaded. */
function nameFailures({ name, assertionResults }) {
  const tests = assertionResults.filter(isBroken);
  return tests.length > 0 ? tests.map(({ fullName }) => fullName) : [name];
}

/** Returns the test files with their results. Without names, runs all of the projects. */
async function runFiles(projects, names = []) {
  const report = join(folder, `${projects[0]}.json`);
  rmSync(report, { force: true });
  const args = [
    "run",
    ...names,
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
  const files = existsSync(report) ? JSON.parse(readFileSync(report, "utf8")).testResults : [];
  if (status !== 0 && !files.some(isBroken)) count(`${projects} (the runner failed)`, false);
  return files;
}

/**
 * A few files with failures are run again, alone: on a busy machine, a window can appear too late for a
 * test. The output names what needed its second try.
 */
async function runTests(projects) {
  let files = await runFiles(projects);
  const broken = files.filter(isBroken);
  if (broken.length > 0 && broken.length <= MOST_REPEATED) {
    repeated.push(...broken.flatMap(nameFailures));
    const names = broken.map(({ name }) => name);
    files = [...files.filter((file) => !isBroken(file)), ...(await runFiles(projects, names))];
  }
  for (const file of files) {
    passed += file.assertionResults.filter(({ status }) => status === "passed").length;
    if (isBroken(file)) failed.push(...nameFailures(file));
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
await runTests(["node", "page"]);
if (isBuilt) await runTests(["application"]);
for (const name of repeated) console.log(`↻ ${name} (second try)`);
for (const name of failed) console.log(`✗ ${name}`);
console.log(`${passed} passed, ${failed.length} failed`);
process.exitCode = failed.length === 0 ? 0 : 1;
