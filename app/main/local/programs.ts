/** Child processes that pages start. They are ended when the page reloads, closes or crashes. */
import { type ChildProcess, spawn } from "node:child_process";
import type { ExecResult, ProcessEvent, ProcessOptions } from "@/constants/channel-data";
import { describeError } from "@/utils/error-data";

/** The members of a page that this module uses. */
export interface ProgramOwner {
  send(channel: "local:process", id: number, event: ProcessEvent): void;
  isDestroyed(): boolean;
  once(event: "destroyed", listener: () => void): unknown;
}

/** Running processes by page, then by the id that the page gave them. */
const running = new WeakMap<ProgramOwner, Map<number, ChildProcess>>();
/** Shell commands have no id from the page, so they get negative ones. */
let lastLine = 0;

const isWindows = process.platform === "win32";

/** Except on Windows, each process leads a process group, so that its own children end with it. */
function end(program: ChildProcess, signal: NodeJS.Signals = "SIGTERM"): void {
  if (program.pid === undefined || program.exitCode !== null || program.signalCode !== null) return;
  try {
    if (isWindows) program.kill(signal);
    else process.kill(-program.pid, signal);
  } catch (error) {
    console.warn(">> ShellApp: a page's program has ended by itself", error);
  }
}

export function endPrograms(owner: ProgramOwner): void {
  for (const program of running.get(owner)?.values() ?? []) end(program);
}

function getPrograms(owner: ProgramOwner): Map<number, ChildProcess> {
  const present = running.get(owner);
  if (present) return present;
  const programs = new Map<number, ChildProcess>();
  running.set(owner, programs);
  owner.once("destroyed", () => endPrograms(owner));
  return programs;
}

function start(
  owner: ProgramOwner,
  id: number,
  command: string,
  args: string[],
  { cwd, env, timeout = 0, encoding = "utf8" }: ProcessOptions = {},
  shell = false,
): ChildProcess {
  if (!Buffer.isEncoding(encoding)) throw new TypeError(`Unknown encoding: ${encoding}`);
  const program = spawn(command, args, {
    cwd,
    env,
    timeout,
    shell,
    detached: !isWindows,
    windowsHide: true,
    stdio: ["ignore", "pipe", "pipe"],
  });
  program.stdout.setEncoding(encoding);
  program.stderr.setEncoding(encoding);
  const programs = getPrograms(owner);
  programs.set(id, program);
  program.once("close", () => programs.delete(id));
  return program;
}

/** Starts a process under the page's id and sends its output and exit code to the page. */
export function startProgram(
  owner: ProgramOwner,
  id: number,
  command: string,
  args: string[],
  options?: ProcessOptions,
): void {
  const tell = (event: ProcessEvent) => {
    if (!owner.isDestroyed()) owner.send("local:process", id, event);
  };
  try {
    const program = start(owner, id, command, args, options);
    program.stdout?.on("data", (text: string) => tell({ type: "stdout", text }));
    program.stderr?.on("data", (text: string) => tell({ type: "stderr", text }));
    program.on("error", (error) => tell({ type: "error", error: describeError(error) }));
    program.on("exit", (code, signal) => tell({ type: "exit", code, signal }));
    program.on("close", (code, signal) => tell({ type: "close", code, signal }));
  } catch (error) {
    tell({ type: "error", error: describeError(error) });
    tell({ type: "close", code: null, signal: null });
  }
}

const isSignal = (name: string): name is NodeJS.Signals => /^SIG[A-Z0-9]+$/.test(name);

export function endProgram(owner: ProgramOwner, id: number, signal = "SIGTERM"): void {
  const program = running.get(owner)?.get(id);
  if (program) end(program, isSignal(signal) ? signal : "SIGTERM");
}

/** Runs a command line in the system's shell. */
export function execute(
  owner: ProgramOwner,
  line: string,
  options?: ProcessOptions,
): Promise<ExecResult> {
  const program = start(owner, --lastLine, line, [], options, true);
  const output = { stdout: "", stderr: "" };
  program.stdout?.on("data", (text: string) => {
    output.stdout += text;
  });
  program.stderr?.on("data", (text: string) => {
    output.stderr += text;
  });
  return new Promise((resolve) => {
    program.once("error", (error) => resolve({ error: describeError(error), ...output }));
    program.once("close", (code, signal) => {
      const message = `Command failed: ${line}\n${output.stderr}`;
      const error = code === 0 ? null : { name: "Error", message, code: code ?? signal ?? "" };
      resolve({ error, ...output });
    });
  });
}
