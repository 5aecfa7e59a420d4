/** Child processes of a page. The main process runs them and ends them when the page unloads. */
import type { ProcessEvent, ProcessOptions } from "@/constants/channel-data";
import { rebuildError } from "@/utils/error-data";
import { asks, subscribe, tells } from "./channels";

type Output = (text: string) => void;
type End = (code: number | null, signal: string | null) => void;

interface ProcessEvents {
  exit: End;
  /** Always the last event, also after an error. */
  close: End;
  /** The program could not be started. */
  error: (error: Error) => void;
}

export interface RunningProcess {
  stdout: { on(event: "data", listener: Output): void };
  stderr: { on(event: "data", listener: Output): void };
  on<E extends keyof ProcessEvents>(event: E, listener: ProcessEvents[E]): void;
  kill(signal?: string): void;
}

type Deliver = (event: ProcessEvent) => void;

const running = new Map<number, Deliver>();
// Ids begin at the page's load time: a reloaded page then doesn't receive late events of processes
// that it started before.
let lastId = Math.floor(performance.timeOrigin);

const startProcess = tells("local:spawn");
const killProcess = tells("local:kill");
const execute = asks("local:exec");

function listen(): void {
  subscribe("local:process", (_event, id, event) => {
    const deliver = running.get(id);
    if (event.type === "close") running.delete(id);
    deliver?.(event);
  });
}

export function spawn(
  command: string,
  args: string[] = [],
  options?: ProcessOptions,
): RunningProcess {
  if (lastId === Math.floor(performance.timeOrigin)) listen();
  const id = ++lastId;
  const outputs: Record<"stdout" | "stderr", Output[]> = { stdout: [], stderr: [] };
  const listeners: { [E in keyof ProcessEvents]: ProcessEvents[E][] } = {
    exit: [],
    close: [],
    error: [],
  };
  running.set(id, (event) => {
    switch (event.type) {
      case "stdout":
      case "stderr":
        for (const listener of outputs[event.type]) listener(event.text);
        break;
      case "error":
        for (const listener of listeners.error) listener(rebuildError(event.error));
        break;
      case "exit":
      case "close":
        for (const listener of listeners[event.type]) listener(event.code, event.signal);
    }
  });
  startProcess(id, command, args, options);
  return {
    stdout: { on: (_event, listener) => void outputs.stdout.push(listener) },
    stderr: { on: (_event, listener) => void outputs.stderr.push(listener) },
    on: (event, listener) => void listeners[event].push(listener),
    kill: (signal) => killProcess(id, signal),
  };
}

/** Runs a command line in the system's shell. */
export function exec(
  line: string,
  options?: ProcessOptions,
  callback?: (error: Error | null, stdout: string, stderr: string) => void,
): void {
  execute(line, options).then(
    ({ error, stdout, stderr }) => callback?.(error && rebuildError(error), stdout, stderr),
    (error: Error) => callback?.(error, "", ""),
  );
}
