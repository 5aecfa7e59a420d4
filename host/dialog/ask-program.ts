/** File dialogs of the programs zenity and kdialog. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { findProgram } from "@host/find-program";
import { type FileAnswer, type FileQuestion, toPatterns } from "./file-question";

type Describe = (question: FileQuestion) => string[];

const when = (condition: boolean, ...args: string[]) => (condition ? args : []);

const describeForZenity: Describe = ({ kind, isMultiple, title, folder, name, filters }) => [
  "--file-selection",
  ...when(title !== "", `--title=${title}`),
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

const programs: [name: string, describe: Describe][] = [
  ["zenity", describeForZenity],
  ["kdialog", describeForKdialog],
];

/** Returns null when neither program is installed. */
export async function askProgram(question: FileQuestion): Promise<FileAnswer | null> {
  const isKde = /kde/i.test(process.env.XDG_CURRENT_DESKTOP ?? "");
  for (const [name, describe] of isKde ? programs.toReversed() : programs) {
    const program = findProgram(name);
    if (!program) continue;
    const child = spawn(program, describe(question), { stdio: ["ignore", "pipe", "ignore"] });
    let output = "";
    child.stdout.setEncoding("utf8").on("data", (text) => {
      output += text;
    });
    const [status] = await once(child, "close");
    return status === 0 ? output.split("\n").filter((path) => path !== "") : [];
  }
  return null;
}
