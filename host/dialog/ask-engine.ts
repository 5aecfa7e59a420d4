/**
 * Fallback for desktops without file dialogs: uses those of the browser. Opening uses a file input
 * in an isolated script world; saving uses the dialog of an empty download.
 */
import { rmSync, statSync } from "node:fs";
import type { BrowserWindow } from "@host/browser-window";
import type { EngineSession } from "@host/engine/connection";
import { collectDownloads } from "@host/engine/download-folder";
import { engine } from "@host/engine/engine";
import type { FileAnswer, FileQuestion } from "./file-question";

interface FieldOptions {
  accept: string;
  multiple: boolean;
}

/** Its source text is injected into the page, so it can only use its arguments. */
function chooseFiles(options: FieldOptions): Promise<File[]> {
  const field = Object.assign(document.createElement("input"), { type: "file", ...options });
  return new Promise((resolve) => {
    field.onchange = () => resolve([...(field.files ?? [])]);
    field.oncancel = () => resolve([]);
    field.click();
  });
}

function startDownload(url: string, name: string): void {
  const link = document.createElement("a");
  link.href = url;
  link.download = name;
  link.click();
}

/** Runs scripts that share the page's document, but not its variables. */
async function openScriptWorld(window: BrowserWindow) {
  const page: EngineSession = await window.webContents.page;
  const { executionContextId: contextId } = await page.send("Page.createIsolatedWorld", {
    frameId: window.webContents.targetId,
  });
  return {
    page,
    run: async (expression: string) => {
      const options = { contextId, expression, userGesture: true, awaitPromise: true };
      return (await page.send("Runtime.evaluate", options)).result;
    },
  };
}

async function askToOpen(question: FileQuestion, window: BrowserWindow): Promise<FileAnswer> {
  // The browser's folder dialog would ask about uploading the whole folder.
  if (question.kind === "folder") throw new Error("This desktop has no dialog for folders.");
  const { page, run } = await openScriptWorld(window);
  const extensions = question.filters.flatMap((filter) => filter.extensions);
  const options: FieldOptions = {
    accept: extensions.includes("*") ? "" : extensions.map((name) => `.${name}`).join(),
    multiple: question.isMultiple,
  };
  const { value: count } = await run(
    `(${chooseFiles})(${JSON.stringify(options)}).then((files) => (chosen = files).length)`,
  );
  const paths: string[] = [];
  for (let index = 0; index < Number(count); index++) {
    const { objectId } = await run(`chosen[${index}]`);
    if (!objectId) continue;
    const { path } = await page.send("DOM.getFileInfo", { objectId });
    paths.push(path);
  }
  return paths;
}

/** Pending save dialogs by the address of their download. */
const waiting = new Map<string, (path: string | null) => void>();

export const isSaveDialog = (url: string): boolean => waiting.has(url);

let followed: EngineSession | null = null;

function followDownloads(): void {
  const { browser } = engine;
  if (browser === followed) return;
  followed = browser;
  const addresses = new Map<string, string>();
  browser.on("Browser.downloadWillBegin", ({ guid, url }) => {
    if (waiting.has(url)) addresses.set(guid, url);
  });
  browser.on("Browser.downloadProgress", ({ guid, state, filePath }) => {
    const url = addresses.get(guid);
    if (url === undefined) return;
    // The dialog opens now. Other downloads must not open one, too.
    collectDownloads().catch(() => {});
    if (state === "inProgress") return;
    addresses.delete(guid);
    waiting.get(url)?.(state === "completed" ? (filePath ?? null) : null);
    waiting.delete(url);
  });
}

let lastDownload = 0;

async function askToSave({ name }: FileQuestion, window: BrowserWindow): Promise<FileAnswer> {
  followDownloads();
  const url = `data:application/octet-stream;number=${++lastDownload},`;
  const placed = new Promise<string | null>((resolve) => waiting.set(url, resolve));
  const { run } = await openScriptWorld(window);
  const behavior = { behavior: "default", eventsEnabled: true };
  await engine.browser.send("Browser.setDownloadBehavior", behavior);
  await run(`(${startDownload})(${JSON.stringify(url)}, ${JSON.stringify(name || "file")})`);
  const path = await placed;
  if (path === null) return [];
  // Deletes the empty file that the download has created.
  if (statSync(path, { throwIfNoEntry: false })?.size === 0) rmSync(path);
  return [path];
}

export const askEngine = (question: FileQuestion, window: BrowserWindow): Promise<FileAnswer> =>
  question.kind === "save" ? askToSave(question, window) : askToOpen(question, window);
