import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";

function isRunning(pid) {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return error.code === "EPERM";
  }
}

/** Whether the lock's owner has ended. New locks don't contain their owner for a moment. */
function isAbandoned(folder) {
  try {
    return !isRunning(Number(readFileSync(join(folder, "owner"), "utf8")));
  } catch {
    const created = statSync(folder, { throwIfNoEntry: false })?.mtimeMs ?? Date.now();
    return Date.now() - created > 2000;
  }
}

/** Runs `work` when no other process holds the lock. */
export async function withLock(folder, work) {
  for (;;) {
    try {
      mkdirSync(folder);
      break;
    } catch (error) {
      if (error.code !== "EEXIST") throw error;
      if (isAbandoned(folder)) rmSync(folder, { recursive: true, force: true });
      else await sleep(100);
    }
  }
  try {
    writeFileSync(join(folder, "owner"), String(process.pid));
    return await work();
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
