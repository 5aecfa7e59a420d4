/** What the main process starts when the application quits for an update. */
import type { QuitTask } from "@/constants/channel-data";
import { env } from "./env";

export interface UpdateTask extends QuitTask {
  readonly type: "execFile";
  readonly isWindowsOS: boolean;
}

export interface UpdatePaths {
  /** The program that installs. */
  readonly updater: string;
  /** The new version, unpacked. */
  readonly source: string;
  /** The folder that it replaces. */
  readonly root: string;
  /** What is started afterwards. */
  readonly run: string;
}

/** Keeps a value one word for the shell, which reads some characters even inside quotes. */
const quote = (value: string): string =>
  env.isWindowsOS ? `"${value}"` : `"${value.replace(/[\\"$`]/g, "\\$&")}"`;

const isOrdinary = (path: string): boolean => /^[\w/.,:@+=-]+$/.test(path);

/** The system asks for an administrator's password, then the shell starts the new version. */
export function createQuitTask({ updater, source, root, run }: UpdatePaths): UpdateTask {
  const { isWindowsOS, isLinux } = env;
  const start = isLinux ? `&& ${isOrdinary(run) ? run : quote(run)}` : `-run=${quote(run)}`;
  const args = [`-src=${quote(source)}`, `-app=${quote(root)}`, start];
  const line = [quote(updater), ...args].join(" ");
  return {
    cwd: localAPI.pathDirname(updater),
    type: "execFile",
    file: updater,
    args,
    command: isLinux ? `pkexec ${line}` : line,
    isWindowsOS,
  };
}

/** On Windows a batch file starts the updater, so that it outlives the application. */
export function runByBatchFile(task: UpdateTask, batchFile: string): UpdateTask {
  // Quotes around the whole are taken off by the command interpreter, those inside stay.
  const path = /[\s&()^;,=+%!']/.test(batchFile) ? `""${batchFile}""` : batchFile;
  return { ...task, command: batchFile, file: "cmd.exe", args: ["/c", path] };
}

/** In a batch file a single "%" begins a variable. */
export const createBatchText = ({ command }: UpdateTask): string =>
  `start "" ${command.replaceAll("%", "%%")}`;
