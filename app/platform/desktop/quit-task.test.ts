import { execFileSync } from "node:child_process";
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { bridge } from "@/platform/testing/bridge";

beforeEach(() => {
  vi.resetModules();
});

const load = (system: string) => {
  Object.assign(bridge.localAPI, { osPlatform: () => system });
  return import("./quit-task");
};

const ordinary = {
  updater: "/t/updater",
  source: "/t/new/app",
  root: "/opt/app",
  run: "/opt/app/x",
};

test.each([
  ["linux", 'pkexec "/t/updater" -src="/t/new/app" -app="/opt/app" && /opt/app/x'],
  ["darwin", '"/t/updater" -src="/t/new/app" -app="/opt/app" -run="/opt/app/x"'],
  ["win32", '"/t/updater" -src="/t/new/app" -app="/opt/app" -run="/opt/app/x"'],
])("the command that installs an update on %s", async (system, line) => {
  const { createQuitTask } = await load(system);
  expect(createQuitTask(ordinary).command).toBe(line);
});

test("on Windows a batch file starts the updater", async () => {
  const { createQuitTask, createBatchText, runByBatchFile } = await load("win32");
  const task = createQuitTask({ ...ordinary, root: "C:\\100% ours" });
  expect(createBatchText(task)).toBe(
    'start "" "/t/updater" -src="/t/new/app" -app="C:\\100%% ours" -run="/opt/app/x"',
  );
  expect(runByBatchFile(task, "C:\\t\\u.bat").args).toEqual(["/c", "C:\\t\\u.bat"]);
  expect(runByBatchFile(task, "C:\\a b\\u.bat").args).toEqual(["/c", '""C:\\a b\\u.bat""']);
});

test("the shell passes paths to the program without changing them", async () => {
  const folder = mkdtempSync(join(tmpdir(), "quit-task-"));
  const place = join(folder, "a b's \"$(touch oops)`id`\\ & 中");
  mkdirSync(place);
  const program = (path: string, name: string) => {
    writeFileSync(path, `#!/bin/sh\nprintf '%s\\n' ${name} "$@" >> "${folder}/told"\n`);
    chmodSync(path, 0o755);
  };
  // Replaces the program that asks for an administrator's password.
  writeFileSync(join(folder, "pkexec"), '#!/bin/sh\nexec "$@"\n');
  chmodSync(join(folder, "pkexec"), 0o755);
  program(join(place, "updater"), "updater");
  program(join(place, "run"), "run");
  const { createQuitTask } = await load("linux");
  const [source, root] = [join(place, "new"), join(place, "old")];
  const task = createQuitTask({
    updater: join(place, "updater"),
    source,
    root,
    run: join(place, "run"),
  });
  const env = { ...process.env, PATH: `${folder}:${process.env.PATH}` };
  execFileSync("sh", ["-c", task.command], { cwd: task.cwd, env });
  const told = readFileSync(join(folder, "told"), "utf8").trim().split("\n");
  expect(told).toEqual(["updater", `-src=${source}`, `-app=${root}`, "run"]);
  rmSync(folder, { recursive: true });
});
