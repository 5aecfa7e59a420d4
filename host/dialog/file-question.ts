/** Options of a file dialog, independent of the program that shows it. */
import { statSync } from "node:fs";
import { basename, dirname, isAbsolute, resolve } from "node:path";
import type * as Electron from "electron";

export interface FileQuestion {
  kind: "open" | "folder" | "save";
  isMultiple: boolean;
  title: string;
  /** Label of the confirm button; empty for the default. */
  accept: string;
  /** Initial folder; null for the default. */
  folder: string | null;
  /** Suggested file name. */
  name: string;
  filters: Electron.FileFilter[];
}

/** The chosen paths; empty if the user cancelled. */
export type FileAnswer = string[];

function splitPath(path: string | undefined): Pick<FileQuestion, "folder" | "name"> {
  if (!path) return { folder: null, name: "" };
  const isFolder = statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;
  if (isFolder) return { folder: resolve(path), name: "" };
  return { folder: isAbsolute(path) ? dirname(path) : null, name: basename(path) };
}

export function describeOpening(options: Electron.OpenDialogOptions): FileQuestion {
  const { properties = [], title = "", buttonLabel = "", defaultPath, filters = [] } = options;
  return {
    ...splitPath(defaultPath),
    kind: properties.includes("openDirectory") ? "folder" : "open",
    isMultiple: properties.includes("multiSelections"),
    title,
    accept: buttonLabel,
    filters,
  };
}

export function describeSaving(options: Electron.SaveDialogOptions): FileQuestion {
  const { title = "", buttonLabel = "", defaultPath, filters = [] } = options;
  return {
    ...splitPath(defaultPath),
    kind: "save",
    isMultiple: false,
    title,
    accept: buttonLabel,
    filters,
  };
}

const ignoreCase = (text: string): string =>
  text.replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`);

/** "png" → "*.[pP][nN][gG]", because the dialogs distinguish upper and lower case */
export const toPatterns = ({ extensions }: Electron.FileFilter): string[] =>
  extensions.map((extension) => (extension === "*" ? "*" : `*.${ignoreCase(extension)}`));
