/** Builds the command that installs an update after the application has quit. */
import type { QuitTask } from "@/constants/channel-data";
import { env } from "./env";

export interface UpdateTask extends QuitTask {
  readonly type: "execFile";
  readonly isWindowsOS: boolean;
}

export interface UpdatePaths {
  /** The updater program. */
  readonly updater: string;
  /** Folder with the new version. */
  readonly source: string;
  /** Folder that the update replaces. */
  readonly root: string;
  /** The program to start after the update. */
  readonly run: string;
}

/**
 * Quotes an argument. The shell also interprets some characters inside quotes, so these are
 * escaped.
 */
const quote = (value: string): string =>
  env.isWindowsOS ? `"${value}"` : `"${value.replace(/[\\"$`]/g, "\\$&")}"`;

const isOrdinary = (path: string): boolean => /^[\w/.,:@+=-]+$/.test(path);

/**
 * On Linux, `pkexec` asks for an administrator's password, and the shell then starts the new
 * version.
 */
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

/**
 * On Windows the updater is started from a batch file, because it would otherwise end with the
 * application.
 */
export function runByBatchFile(task: UpdateTask, batchFile: string): UpdateTask {
  // The command interpreter removes the outer quotes.
  const path = /[\s&()^;,=+%!']/.test(batchFile) ? `""${batchFile}""` : batchFile;
  return { ...task, command: batchFile, file: "cmd.exe", args: ["/c", path] };
}

/** "%" marks a variable in batch files and has to be doubled. */
export const createBatchText = ({ command }: UpdateTask): string =>
  `start "" ${command.replaceAll("%", "%%")}`;
