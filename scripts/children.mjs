import { spawn } from "node:child_process";
import { findProgram } from "./setup.mjs";

/**
 * Starts a program that ends with this process, however this process ends: the kernel tells it.
 * @param {string} command
 * @param {string[]} args
 * @param {import("node:child_process").SpawnOptions} [options]
 */
export function spawnBound(command, args, options = {}) {
  const watcher = findProgram("setpriv");
  return watcher
    ? spawn(watcher, ["--pdeathsig", "TERM", command, ...args], options)
    : spawn(command, args, options);
}

/** Ends a child and waits until it is gone; one that doesn't listen is killed. */
export async function stopChild(child, patience = 3000) {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const gone = new Promise((resolve) => child.once("exit", resolve));
  child.kill("SIGTERM");
  const timer = setTimeout(() => child.kill("SIGKILL"), patience);
  await gone;
  clearTimeout(timer);
}
