/** A disk of its own for the user's data, so that it can be full. Only root may have one. */
import { spawnSync } from "node:child_process";
import { closeSync, mkdtempSync, openSync, rmSync, statfsSync, writeSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

const CHUNK = Buffer.alloc(4096, 1);

export interface SmallDisk {
  readonly folder: string;
  /** Takes all room but for this many bytes. */
  fill(left?: number): void;
  /** Gives the room back. */
  empty(): void;
  remove(): void;
}

/** Null where the test may not mount anything. */
export function mountSmallDisk(megabytes: number): SmallDisk | null {
  const folder = mkdtempSync(join(tmpdir(), "tavrix-disk-"));
  const mount = ["-t", "tmpfs", "-o", `size=${megabytes}m`, "tmpfs", folder];
  if (spawnSync("mount", mount).status !== 0) {
    rmSync(folder, { recursive: true });
    return null;
  }
  const ballast = join(folder, "ballast");
  const room = (): number => {
    const { bavail, bsize } = statfsSync(folder);
    return bavail * bsize;
  };
  function remove(): void {
    // The browser's last processes may still hold files there.
    spawnSync("umount", ["--lazy", folder]);
    rmSync(folder, { recursive: true, force: true });
  }
  // Also after a test that failed.
  process.once("exit", remove);
  return {
    folder,
    fill(left = 0) {
      const file = openSync(ballast, "a");
      try {
        while (room() > left) writeSync(file, CHUNK);
      } catch (error) {
        if (!(error instanceof Error) || !error.message.startsWith("ENOSPC")) throw error;
      } finally {
        closeSync(file);
      }
    },
    empty: () => rmSync(ballast, { force: true }),
    remove,
  };
}
