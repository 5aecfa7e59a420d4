/** The host's own file dialog, for desktops without any other. */
import { readdir, stat } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import type { BrowserWindow } from "@host/browser-window";
import { getPath } from "@host/paths";
import type { WebContents } from "@host/web-contents";
import { showDialogWindow } from "./dialog-window";
import { type FileChoice, type FolderView, fillFilePage } from "./file-page";
import type { FileAnswer, FileQuestion } from "./file-question";

async function isFolder(path: string): Promise<boolean> {
  return (await stat(path).catch(() => null))?.isDirectory() ?? false;
}

async function exists(path: string): Promise<boolean> {
  return (await stat(path).catch(() => null)) !== null;
}

async function listFolder(path: string, { kind, filters }: FileQuestion): Promise<string[]> {
  const extensions = filters.flatMap((filter) => filter.extensions);
  const fits = (name: string) =>
    extensions.length === 0 ||
    extensions.some((one) => one === "*" || name.toLowerCase().endsWith(`.${one.toLowerCase()}`));
  // A folder that can't be read is shown without entries.
  const entries = await readdir(path, { withFileTypes: true }).catch(() => []);
  const found = entries.filter(({ name }) => !name.startsWith("."));
  const names = await Promise.all(
    found.map(async ({ name }) => {
      if (await isFolder(join(path, name))) return `${name}/`;
      return kind !== "folder" && fits(name) ? name : "";
    }),
  );
  return names
    .filter((name) => name !== "")
    .sort((a, b) => Number(b.endsWith("/")) - Number(a.endsWith("/")) || a.localeCompare(b));
}

async function findMissing(paths: string[]): Promise<string | undefined> {
  const found = await Promise.all(paths.map(exists));
  return paths.find((_, index) => !found[index]);
}

const fromHome = (name: string) => name.replace(/^~(?=\/|$)/, () => getPath("home"));

async function browse(question: FileQuestion, page: WebContents): Promise<FileAnswer> {
  const { kind } = question;
  let folder = question.folder ?? getPath("home");
  while (!(await exists(folder))) folder = dirname(folder);
  let note: FolderView["note"] = null;
  /** The existing file that is replaced if it is chosen again immediately. */
  let announced = "";
  for (;;) {
    const view: FolderView = { path: folder, names: await listFolder(folder, question), note };
    const answer = await page.executeJavaScript(`page.ask(${JSON.stringify(view)})`);
    const choice = answer as FileChoice | null;
    if (!choice) return [];
    const replaced = announced;
    announced = "";
    note = null;
    const paths = choice.names.map((name) => resolve(folder, fromHome(name)));
    const [path = folder] = paths;
    const isChosen = kind === "folder" && !choice.isOpening;
    if ((await isFolder(path)) && !isChosen) {
      folder = path;
      continue;
    }
    const missing = await findMissing(kind === "save" ? [dirname(path)] : paths);
    if (missing !== undefined) note = { reason: "missing", name: missing };
    else if (kind === "save" && path !== replaced && (await exists(path))) {
      note = { reason: "exists", name: basename(path) };
      announced = path;
    } else return paths.length > 0 ? paths : [path];
  }
}

export const askHost = (
  question: FileQuestion,
  parent: BrowserWindow | null,
): Promise<FileAnswer> =>
  showDialogWindow<FileQuestion, FileAnswer>(parent, {
    view: question,
    fill: fillFilePage,
    ask: (page) => browse(question, page),
    whenClosed: [],
  });
