/**
 * Performance marks for an external measuring tool. Without the environment variable PERF, all
 * functions return immediately.
 */
import { getEnvironmentVariable } from "./environment";

export const PERF = Boolean(getEnvironmentVariable("PERF"));

/** Marks that no measure has used as its start yet. */
export const PERF_MARK_STASHES: Set<string> | null = PERF ? new Set() : null;

export type PerfCommand = (...args: never[]) => unknown;
export type PerfCommands = Record<string, PerfCommand>;

const commands: PerfCommands = {};

export interface PerfEntry {
  readonly type: string;
  readonly detail: unknown;
  readonly duration: number;
  readonly name: string;
  readonly startTime: number;
  readonly process: string;
}

export interface PerfChannel {
  send(message: unknown): void;
  on(listener: (message: unknown) => void): void;
  readonly cmdHandlers?: PerfCommands;
  /** Returns true if it has handled the message. */
  messageHandler?(message: unknown): boolean;
  fallbackHandler?(message: unknown): void;
  memoryUsage?(): unknown;
  cpuUsage?(): unknown;
}

type Timeline = Pick<Performance, "mark" | "measure" | "now">;

const isPage = typeof document !== "undefined";
let timeline: Timeline = performance;

/** Sets a mark and, if a start mark is given, measures the time since then. */
export function PERF_MARK(
  name: string,
  startName?: string,
  label = "",
  startMustExist = true,
): { mark: PerformanceMark; measure?: PerformanceMeasure } | undefined {
  if (!PERF_MARK_STASHES) return undefined;
  const hasStart = startName !== undefined && PERF_MARK_STASHES.has(startName);
  if (startName && !hasStart && startMustExist) {
    if (isPage) {
      console.warn("PERF.mark fail", `Measure start mark name "${startName}" not exists.`);
    }
    return undefined;
  }
  const mark = timeline.mark(name);
  PERF_MARK_STASHES.add(name);
  if (!hasStart) return { mark };
  PERF_MARK_STASHES.delete(startName);
  return { mark, measure: timeline.measure(`${label}:${startName}-${name}`, startName, name) };
}

export function PERF_MEASURE(
  startName: string,
  endName: string,
  label?: string,
): PerformanceMeasure | undefined {
  if (!PERF) return undefined;
  return timeline.measure(label || `${startName}-${endName}`, startName, endName);
}

export const PERF_HAS_MARK = (name: string): boolean => PERF_MARK_STASHES?.has(name) ?? false;

/** Adds commands that the measuring tool can send. */
export function setPerfCommandHandlers(handlers: PerfCommands): void {
  if (PERF) Object.assign(commands, handlers);
}

/** Marks that React sets itself. */
const isForeignEntry = ({ name }: PerformanceEntry): boolean => /^[⚛⛔]/u.test(name);

const toPerfEntry = (entry: PerformanceEntry, process: string): PerfEntry => ({
  type: entry.entryType,
  detail: "detail" in entry ? entry.detail : undefined,
  duration: entry.duration,
  name: entry.name,
  startTime: entry.startTime,
  process,
});

function sendEntries(
  processName: string,
  channel: PerfChannel,
  Observer: typeof PerformanceObserver,
): void {
  const observer = new Observer((list) => {
    const entries = list
      .getEntries()
      .filter((entry) => !isForeignEntry(entry))
      .map((entry) => toPerfEntry(entry, processName));
    if (entries.length === 0) return;
    if (isPage) console.log("PERF.entries", entries);
    channel.send(entries.length > 1 ? entries : entries[0]);
  });
  observer.observe({ entryTypes: ["mark", "frame", "measure"] });
}

async function runCommand(message: object, processName: string): Promise<object> {
  const { mid, cmd, args }: { mid?: unknown; cmd?: unknown; args?: unknown } = message;
  const reply = { type: "cmd", mid, process: processName };
  try {
    const command = Object.hasOwn(commands, String(cmd)) ? commands[String(cmd)] : undefined;
    if (!command) throw new Error(`Invalid command name "${cmd}".`);
    return {
      ...reply,
      resolve: await Reflect.apply(command, null, Array.isArray(args) ? args : []),
    };
  } catch (error) {
    const { message, stack, name } = error instanceof Error ? error : new Error(String(error));
    return { ...reply, reject: { message, stack, name } };
  }
}

function answerCommands(processName: string, channel: PerfChannel): void {
  channel.on((message) => {
    if (isPage) console.log("PERF.message", message);
    if (channel.messageHandler?.(message)) return;
    const isCommand =
      typeof message === "object" && message !== null && Reflect.get(message, "type") === "cmd";
    if (!isCommand) {
      channel.fallbackHandler?.(message);
      return;
    }
    runCommand(message, processName).then((reply) => channel.send(reply));
  });
}

const DEFAULT_FRAME_INTERVAL = 500;
const SMOOTH_RATE = 59;

function sendFrameRate(processName: string, channel: PerfChannel): void {
  const interval = Number(getEnvironmentVariable("PERF_FPS_INTERVAL")) || DEFAULT_FRAME_INTERVAL;
  let frames = 0;
  let since = timeline.now();
  const countFrame = (): void => {
    frames++;
    const time = timeline.now();
    const duration = time - since;
    if (duration >= interval) {
      const fps = (frames * 1000) / duration;
      const memory = channel.memoryUsage?.();
      const cpu = channel.cpuUsage?.();
      channel.send({ type: "fps", fps, time, duration, process: processName, memory, cpu });
      if (fps < SMOOTH_RATE) console.log("PERF.fps", fps);
      frames = 0;
      since = time;
    }
    requestAnimationFrame(countFrame);
  };
  requestAnimationFrame(countFrame);
}

/** Connects this process to the measuring tool. Pages always use their own timeline. */
export function initPerf(
  processName: string,
  channel: PerfChannel,
  processTimeline: Timeline = performance,
  observerType: typeof PerformanceObserver = PerformanceObserver,
): void {
  if (!PERF) return;
  if (!isPage) timeline = processTimeline;
  sendEntries(processName, channel, isPage ? PerformanceObserver : observerType);
  setPerfCommandHandlers({
    mark: (name: string) => {
      // Pages use the harness's marks as the start of their measures.
      const result = PERF_MARK(name);
      return result && toPerfEntry(result.mark, processName);
    },
    measure: (name: string, start?: string, end?: string) =>
      toPerfEntry(timeline.measure(name, start, end), processName),
    ...channel.cmdHandlers,
  });
  answerCommands(processName, channel);
  if (isPage) sendFrameRate(processName, channel);
  channel.send({ type: "ready", time: timeline.now(), now: Date.now(), process: processName });
  Object.assign(globalThis, { cmdHandlers: commands });
}

// Also without PERF, so that scripts and extensions can use them unconditionally.
Object.assign(globalThis, {
  PERF,
  PERF_MARK_STASHES,
  PERF_MARK,
  PERF_MEASURE,
  PERF_HAS_MARK,
  cmdHandlers: null,
});
