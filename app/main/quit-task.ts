import { type SpawnOptions, spawn } from "node:child_process";
import type { QuitTask } from "@/constants/channel-data";
import { isWindows } from "./platform";

/** Starts a program that outlives the application, such as the one that installs an update. */
export function startQuitTask({ file, args, command, cwd }: QuitTask): void {
  const options: SpawnOptions = {
    cwd,
    argv0: file,
    detached: true,
    stdio: "ignore",
    windowsHide: false,
  };
  const task = isWindows
    ? spawn(file, args, { ...options, windowsVerbatimArguments: true })
    : spawn(command, { ...options, shell: true });
  task.on("error", (error) => console.error(">> TavrixApp: quit task failed", error));
  task.unref();
}
