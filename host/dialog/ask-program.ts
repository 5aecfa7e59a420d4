/** File dialogs of the programs zenity and kdialog. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { app } from "@host/app";
import type { BrowserWindow } from "@host/browser-window";
import { findProgram } from "@host/find-program";
import { readProgramEnvironment } from "@host/locale";
import { x11 } from "@host/x11/client";
import { type FileAnswer, type FileQuestion, toPatterns } from "./file-question";

type Describe = (question: FileQuestion) => string[];

const when = (condition: boolean, ...args: string[]) => (condition ? args : []);

const describeForZenity: Describe = ({ kind, isMultiple, title, folder, name, filters }) => [
  "--file-selection",
  // Without a title, the program shows its own name.
  `--title=${title || app.getName()}`,
  ...when(folder !== null || name !== "", `--filename=${join(folder ?? "", name || "/")}`),
  ...when(kind === "save", "--save", "--confirm-overwrite"),
  ...when(kind === "folder", "--directory"),
  ...when(isMultiple, "--multiple", "--separator=\n"),
  ...filters.map((filter) => `--file-filter=${filter.name} | ${toPatterns(filter).join(" ")}`),
];

const kdialogCommands = {
  open: "--getopenfilename",
  folder: "--getexistingdirectory",
  save: "--getsavefilename",
};

const describeForKdialog: Describe = ({ kind, isMultiple, title, folder, name, filters }) => [
  ...when(title !== "", "--title", title),
  ...when(isMultiple, "--multiple", "--separate-output"),
  kdialogCommands[kind],
  join(folder ?? process.env.HOME ?? "/", name),
  ...when(
    filters.length > 0 && kind !== "folder",
    filters.map((filter) => `${filter.name} (${toPatterns(filter).join(" ")})`).join("\n"),
  ),
];

/** Exit status of both programs. */
const CANCELLED = 1;

const programs: [name: string, describe: Describe][] = [
  ["zenity", describeForZenity],
  ["kdialog", describeForKdialog],
];

/** Returns null if the program fails, for example because it doesn't know an option. */
async function run(
  program: string,
  args: string[],
  parent: BrowserWindow | null,
): Promise<FileAnswer | null> {
  const window = parent && (await parent.xWindow);
  // A dialog of Wayland would hide behind its parent, which is a window of X.
  const env = { ...readProgramEnvironment(), GDK_BACKEND: "x11", QT_QPA_PLATFORM: "xcb" };
  const child = spawn(program, args, { stdio: ["ignore", "pipe", "ignore"], env });
  const cover = window && x11.call("coverWindow", window, child.pid);
  const close = () => child.kill();
  parent?.once("closed", close);
  let output = "";
  child.stdout.setEncoding("utf8").on("data", (text) => {
    output += text;
  });
  try {
    const [status] = await once(child, "close");
    if (status === 0) return output.split("\n").filter((path) => path !== "");
    return status === CANCELLED || status === null ? [] : null;
  } finally {
    parent?.off("closed", close);
    if (cover) await x11.call("uncoverWindow", await cover);
  }
}

/** Returns null when neither program is installed and works. */
export async function askProgram(
  question: FileQuestion,
  parent: BrowserWindow | null,
): Promise<FileAnswer | null> {
  const isKde = /kde/i.test(process.env.XDG_CURRENT_DESKTOP ?? "");
  for (const [name, describe] of isKde ? programs.toReversed() : programs) {
    const program = findProgram(name);
    const answer = program && (await run(program, describe(question), parent));
    if (answer) return answer;
  }
  return null;
}
