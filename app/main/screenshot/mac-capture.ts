/** Captures displays with the command-line tool of macOS. */
import { execFile } from "node:child_process";
import { promisify } from "node:util";

const run = promisify(execFile);

/** The tool numbers displays from 1, starting with the primary one. */
export interface CapturableDisplay {
  readonly id: number;
}

interface Profile {
  SPDisplaysDataType?: { spdisplays_ndrvs?: unknown[] }[];
}

export async function listCapturableDisplays(): Promise<CapturableDisplay[]> {
  const { stdout } = await run("/usr/sbin/system_profiler", ["SPDisplaysDataType", "-json"]);
  const { SPDisplaysDataType: cards = [] } = JSON.parse(stdout) as Profile;
  const displays = cards.flatMap(({ spdisplays_ndrvs = [] }) => spdisplays_ndrvs);
  return displays.map((_, index) => ({ id: index + 1 }));
}

export async function captureDisplay({ id }: CapturableDisplay, path: string): Promise<void> {
  await run("/usr/sbin/screencapture", ["-x", "-t", "png", "-D", String(id), path]);
}
