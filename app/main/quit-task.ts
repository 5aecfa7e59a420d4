/*
 * Starts a detached program from a quit task and logs failures, so that one failed task doesn't
 * keep the caller from starting the next.
 */
import { type ChildProcess, type SpawnOptions, spawn } from "node:child_process";
import type { QuitTask } from "@/constants/channel-data";
import { isWindows } from "./platform";

function spawnTask({ file, args, command, cwd }: QuitTask): ChildProcess {
  const options: SpawnOptions = {
    cwd,
    argv0: file,
    detached: true,
    stdio: "ignore",
    windowsHide: false,
  };
  // Windows gets the file with its arguments passed on unquoted, other systems run the command
  // line in a shell.
  return isWindows
    ? spawn(file, args, { ...options, windowsVerbatimArguments: true })
    : spawn(command, { ...options, shell: true });
}

const reportFailure = (error: unknown): void =>
  console.error(">> TavrixApp: quit task failed", error);

/** Launches a program that keeps running after the application has quit, such as the updater. */
export function startQuitTask(task: QuitTask): void {
  try {
    const program = spawnTask(task);
    // Without a listener, an "error" event would be thrown as an uncaught exception.
    program.on("error", reportFailure);
    program.unref();
  } catch (error) {
    reportFailure(error);
  }
}
