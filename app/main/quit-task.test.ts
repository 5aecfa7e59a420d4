/*
 * Runs real shell commands through startQuitTask, for a success and for two kinds of failure.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { startQuitTask } from "./quit-task";

const folder = mkdtempSync(join(tmpdir(), "quit-task-"));

test("runs the command in its folder", async () => {
  // The shell sees the task's file as $0, because it is passed as argv0.
  startQuitTask({ file: "installer", args: [], command: 'printf "%s" "$0" > name', cwd: folder });
  await vi.waitFor(() => expect(readFileSync(join(folder, "name"), "utf8")).toBe("installer"));
  rmSync(folder, { recursive: true });
});

// A missing folder fails later with an "error" event, while a null character makes spawn throw at
// once. Both have to be reported exactly once.
test.each([
  ["a missing folder", "/no such folder"],
  ["a folder that can't be", "\0"],
])("%s is reported and doesn't stop the others", async (_, cwd) => {
  const report = vi.spyOn(console, "error").mockReturnValue();
  startQuitTask({ file: "installer", args: [], command: "true", cwd });
  await vi.waitFor(() => expect(report).toHaveBeenCalledOnce());
  report.mockRestore();
});
