/** What a person is asked for: files to open, a folder, or a place to save. */
import { statSync } from "node:fs";
import { basename, dirname, isAbsolute, resolve } from "node:path";
import type * as Electron from "electron";

export interface FileQuestion {
  kind: "open" | "folder" | "save";
  isMultiple: boolean;
  title: string;
  /** Text of the button that accepts; without one it's the desktop's own. */
  accept: string;
  /** Where to begin; the desktop decides without one. */
  folder: string | null;
  /** A name to begin with. */
  name: string;
  filters: Electron.FileFilter[];
}

/** The chosen paths, none when the person has given up. */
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

/** "png" → "*.png"; a star alone stands for every file. */
export const toPatterns = ({ extensions }: Electron.FileFilter): string[] =>
  extensions.map((extension) => (extension === "*" ? "*" : `*.${extension}`));
