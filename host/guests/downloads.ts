/**
 * Downloads of all pages, above all embedded ones. The browser's own dialogs would follow one another without
 * end, and can't be prevented in time. So the browser stores each file in a folder, and a dialog of the host
 * asks where to move it.
 */
import { copyFile, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { BrowserWindow } from "@host/browser-window";
import { askForFiles } from "@host/dialog";
import { describeSaving } from "@host/dialog/file-question";
import { showMessageBox } from "@host/dialog/message-box";
import type { EngineSession } from "@host/engine/connection";
import { collectDownloads, downloadFolder } from "@host/engine/download-folder";
import { engine } from "@host/engine/engine";
import { allContents, type PageContents } from "@host/page-contents";
import { getPath } from "@host/paths";
import { Guest } from "./guest";

interface Download {
  readonly guid: string;
  /** The embedded page, or else the application's own page. */
  readonly page: PageContents;
  readonly name: string;
  /** Resolves with the path of the complete file, or with null if the download has failed. */
  readonly stored: Promise<string | null>;
}

/** Allowed downloads without any content yet. */
const starting = new Map<string, Download>();
/** Downloads whose question is still to come. */
let waiting: Download[] = [];
let isAsking = false;

const reportFailure = (error: unknown): void => console.error("A download can't be saved:", error);

function discard({ guid, stored }: Pick<Download, "guid" | "stored">): void {
  engine.browser.send("Browser.cancelDownload", { guid }).catch(() => {});
  stored.then((path) => (path === null ? undefined : rm(path))).catch(reportFailure);
}

async function moveTo(place: string, { guid, stored }: Download): Promise<void> {
  const path = await stored;
  if (path === null) throw new Error("The download was interrupted.");
  await rename(path, place).catch(async () => {
    // The place can be on another disk. An earlier file stays there until this one is complete.
    const copy = `${place}.${guid}`;
    try {
      await copyFile(path, copy);
      await rename(copy, place);
    } finally {
      await rm(copy, { force: true });
      await rm(path);
    }
  });
}

async function tellFailure(title: string, error: NodeJS.ErrnoException): Promise<void> {
  reportFailure(error);
  // Not while the program ends.
  const [window] = BrowserWindow.getAllWindows();
  if (!window) return;
  // The application's pages have texts for these codes, in the user's language.
  const text = `$lang.string("error.${error.code}", $lang.string("file.downloadFailed"))`;
  const message = String(await window.webContents.executeJavaScript(text));
  // Without a parent, because the page's window may be closed already.
  await showMessageBox(null, { title, message });
}

async function ask(download: Download): Promise<void> {
  const { page, name } = download;
  if (page.isDestroyed()) return discard(download);
  const window = BrowserWindow.fromWebContents(page instanceof Guest ? page.hostWebContents : page);
  const question = describeSaving({ defaultPath: join(getPath("downloads"), name) });
  const [place] = await askForFiles(window, question);
  if (place) {
    moveTo(place, download)
      .catch((error) => tellFailure(name, error))
      .catch(reportFailure);
    return;
  }
  // One refusal is enough: the page could go on asking, and nobody could close it in between.
  if (page instanceof Guest) page.refuseDownloads();
  const others = [...waiting, ...starting.values()].filter((other) => other.page === page);
  for (const one of [download, ...others]) {
    starting.delete(one.guid);
    discard(one);
  }
  waiting = waiting.filter((other) => other.page !== page);
}

async function askOneByOne(): Promise<void> {
  if (isAsking) return;
  isAsking = true;
  for (let next = waiting.shift(); next; next = waiting.shift()) {
    const download = next;
    await ask(download).catch((error) => {
      reportFailure(error);
      discard(download);
    });
  }
  isAsking = false;
}

/** Called when the browser has started. */
export function followDownloads(browser: EngineSession): void {
  const ends = new Map<string, (path: string | null) => void>();
  browser.on("Browser.downloadWillBegin", ({ frameId, guid, suggestedFilename: name }) => {
    const stored = new Promise<string | null>((resolve) => ends.set(guid, resolve));
    // Pages that have been closed aren't found.
    const page = [...allContents.values()].find(
      (candidate) =>
        candidate.targetId === frameId || candidate.frameList.listAround(frameId).length > 0,
    );
    const isAllowed = !(page instanceof Guest) || page.takeDownload();
    if (page && isAllowed) starting.set(guid, { guid, page, name, stored });
    else discard({ guid, stored });
  });
  browser.on("Browser.downloadProgress", ({ guid, state, receivedBytes, filePath = null }) => {
    const download = starting.get(guid);
    // A download that fails at once needs no question.
    if (download && (receivedBytes > 0 || state === "completed")) {
      starting.delete(guid);
      waiting.push(download);
      askOneByOne();
    }
    if (state === "inProgress") return;
    ends.get(guid)?.(state === "completed" ? filePath : null);
    ends.delete(guid);
    starting.delete(guid);
  });
  // Downloads that weren't finished when the program ended.
  rm(downloadFolder(), { recursive: true, force: true })
    .then(collectDownloads)
    .catch(reportFailure);
}
