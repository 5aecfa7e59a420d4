import { spawn } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { findProgram } from "./setup.mjs";

/**
 * Starts a program that the kernel ends together with this process, even if this process is killed.
 * Ctrl+C only reaches this process, which then ends its children in the right order.
 * @param {string} command
 * @param {string[]} args
 * @param {import("node:child_process").SpawnOptions} [options]
 */
export function spawnBound(command, args, options = {}) {
  const watcher = findProgram("setpriv");
  const own = { ...options, detached: true };
  return watcher
    ? spawn(watcher, ["--pdeathsig", "TERM", command, ...args], own)
    : spawn(command, args, own);
}

/** Ends a child process and waits for its end. Kills it after `patience` milliseconds. */
export async function stopChild(child, patience = 3000) {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const gone = new Promise((resolve) => child.once("exit", resolve));
  child.kill("SIGTERM");
  const timer = setTimeout(() => child.kill("SIGKILL"), patience);
  await gone;
  clearTimeout(timer);
}

/** Returns the id of the npm process that runs this script, directly or through a shell. */
function findNpm() {
  let id = process.ppid;
  for (let step = 0; step < 2 && existsSync(`/proc/${id}/status`); step++) {
    const status = readFileSync(`/proc/${id}/status`, "utf8");
    if (/^Name:\s+npm/.test(status)) return id;
    id = Number(/^PPid:\s+(\d+)/m.exec(status)?.[1]);
  }
  return null;
}

/**
 * Calls `stop` when this process is asked to end, and when npm has ended, because a killed npm can't
 * forward the signal.
 * @param {() => void} stop
 */
export function onStop(stop) {
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, stop);
  const npm = findNpm();
  if (npm === null) return;
  const timer = setInterval(() => {
    if (existsSync(`/proc/${npm}`)) return;
    clearInterval(timer);
    stop();
  }, 1000);
  timer.unref();
}
