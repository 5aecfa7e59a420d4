import { spawn } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { findProgram } from "./setup.mjs";

/**
 * Starts a program that ends with this process, however this process ends: the kernel tells it.
 * Ctrl+C reaches this process alone, which then ends its children in order.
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

/** Ends a child and waits until it is gone; one that doesn't listen is killed. */
export async function stopChild(child, patience = 3000) {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const gone = new Promise((resolve) => child.once("exit", resolve));
  child.kill("SIGTERM");
  const timer = setTimeout(() => child.kill("SIGKILL"), patience);
  await gone;
  clearTimeout(timer);
}

/** The npm that runs this script, through a shell or not. */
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
 * Calls back when somebody wants this process to end. An npm that is killed can't pass that on, so
 * its end counts too.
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
