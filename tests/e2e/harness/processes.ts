import { readdirSync, readFileSync } from "node:fs";
import type { Application } from "./application";

interface Facts {
  readonly parent: number;
  /** In MB. */
  readonly memory: number;
}

function readFacts(id: number): Facts | undefined {
  try {
    const status = readFileSync(`/proc/${id}/status`, "utf8");
    const read = (name: string) => Number(new RegExp(`^${name}:\\s+(\\d+)`, "m").exec(status)?.[1]);
    return { parent: read("PPid"), memory: (read("VmRSS") || 0) / 1024 };
  } catch {
    // The process has ended meanwhile.
    return undefined;
  }
}

/** All processes of an application, the browser's too. */
function findProcesses({ process: { pid } }: Application): Map<number, Facts> {
  const ids = readdirSync("/proc").filter((name) => /^\d+$/.test(name));
  const all = new Map(ids.map((name) => [Number(name), readFacts(Number(name))]));
  const isOurs = (id: number | undefined): boolean =>
    id !== undefined && (id === pid || isOurs(all.get(id)?.parent));
  return new Map([...all].flatMap(([id, facts]) => (facts && isOurs(id) ? [[id, facts]] : [])));
}

export const readMemory = (application: Application): number =>
  [...findProcesses(application).values()].reduce((sum, { memory }) => sum + memory, 0);

/** Halts an application with "SIGSTOP", as a machine's sleep does, until "SIGCONT" lets it go on. */
export function signalProcesses(application: Application, signal: NodeJS.Signals): void {
  for (const id of findProcesses(application).keys()) process.kill(id, signal);
}
