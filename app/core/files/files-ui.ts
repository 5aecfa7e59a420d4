/** Actions for files: save, open, show in folder and preview. */
import { showToast } from "@/components/messager";
import { executeCommand, registerCommand } from "@/core/commander";
import { type EventSubscriptionId, events } from "@/core/events";
import { lang } from "@/core/lang";
import { openInCollabora } from "@/core/server/integration";
import { perform } from "@/core/server/perform";
import platform from "@/platform";
import type { SaveOptions } from "@/platform/desktop/dialog";
import { CodedError, Codes } from "@/utils/coded-error";
import type { WebviewWindowOptions } from "@/views/common/webview-window";
import type { FileData } from "./file-data";
import type { PreviewType } from "./file-kinds";
import { downloadFile } from "./files-network";
import { type FileReference, getFileData, getP2pFilePath } from "./files-store";
import { decodeText } from "./text-encoding";

const FILE_SAVED = "file.saved";

declare module "@/core/events" {
  interface EventMap {
    "file.saved": [path: string, file: Pick<FileData, "cgid">];
  }
}

export interface TextWindow {
  readonly type?: "text" | "markdown" | "code";
  readonly title?: string;
  /** Detected by default. */
  readonly codeLang?: string;
  /** The text, or a function that loads it and reports warnings to the window. */
  readonly text: string | ((warn?: (text: string) => void) => unknown);
}

export interface MindMapWindow {
  readonly fileName: string;
  readonly fileExt: string;
  readonly fileContent: string | (() => Promise<string>);
}

declare module "@/core/commander" {
  interface CommandMap {
    previewFile: [file: FileData];
    openFile: [file: FileReference];
    saveFile: [file: FileReference];
    showFileInFolder: [file: FileReference];
    showFileInExplorer: [id: string];
    openWebviewWindow: [options: WebviewWindowOptions];
    openTextEditor: [about: TextWindow, window?: { readonly id?: string }];
    openMindMapWindow: [about: MindMapWindow];
  }
}

const warn = (text: string): void => {
  showToast(text, { type: "warning" });
};

const fail = (text: string): void => {
  showToast(text, { type: "danger" });
};

const codeOf = (error: unknown): unknown =>
  typeof error === "object" && error !== null ? Reflect.get(error, "code") : undefined;

/** Returns the error message of the last transfer. */
export function getFileNetworkErrorMessage({ networking }: FileData): string | null {
  const { error } = networking;
  if (!error) return null;
  const code = codeOf(error);
  if (code === Codes.HTTP_ABORT) return lang.string("file.abortNetwork");
  if (!networking.isDownloadFail) return lang.string("file.uploadFailed");
  if (error instanceof CodedError && code === Codes.HTTP_STATUS_ERROR) {
    if (error.extras.status === 404) return lang.string("file.notFoundInServer");
  }
  if (code === "EBUSY") return lang.string("file.error.busy");
  // The messages of system errors are English and contain internal paths.
  const isExplained = error instanceof CodedError || lang.string(`error.${code}`, "") !== "";
  return isExplained ? lang.error(error) : lang.string("file.downloadFailed");
}

/** Asks where to save a file. Returns the path after saving it. */
export async function saveFile(
  reference: FileReference,
  dialogOptions: SaveOptions = {},
): Promise<string | null> {
  const file = getFileData(reference);
  if (!file || !platform.has("dialog.showSaveDialog")) return null;
  const { name, extName, mimeType, userSavePath, editable } = file;
  const path = await platform.call("dialog.showSaveDialog", {
    title: lang.string("dialog.fileSaveTo"),
    filename: name,
    ...(extName && { filters: [{ name: mimeType || extName, extensions: [extName] }] }),
    ...(userSavePath && { defaultPath: userSavePath }),
    ...dialogOptions,
  });
  if (!path) return null;
  file.userSavePath = path;
  try {
    await downloadFile(file, { disableCache: editable });
  } catch (error) {
    fail(getFileNetworkErrorMessage(file) ?? lang.error(error));
    return null;
  }
  events.emit(FILE_SAVED, path, file);
  return path;
}

export interface DownloadToCacheOptions {
  readonly isThumb?: boolean;
  readonly showError?: boolean;
  readonly throwError?: boolean;
}

export async function downloadFileToCache(
  reference: FileReference,
  { isThumb = false, showError = false, throwError = false }: DownloadToCacheOptions = {},
): Promise<boolean> {
  const file = getFileData(reference);
  if (!file) return false;
  file.userSavePath = null;
  try {
    await downloadFile(file, { isThumb });
    return true;
  } catch (error) {
    if (showError) fail(getFileNetworkErrorMessage(file) ?? lang.error(error));
    if (throwError) throw error;
    return false;
  }
}

/** Calls the listener with the path and the file. */
export const onFileSaved = (
  listener: (path: string, file: Pick<FileData, "cgid">) => unknown,
): EventSubscriptionId => events.on(FILE_SAVED, listener);

/** Returns the path of the local copy if it exists. */
async function findCopy(reference: FileReference): Promise<string | null> {
  const file = getFileData(reference);
  if (!file?.cachePath) return null;
  if (await file.checkCachePath()) return file.cachePath;
  warn(lang.string("file.error.remove"));
  return null;
}

/** Opens a file in its default program. */
export async function openFile(reference: FileReference): Promise<boolean> {
  if (!platform.has("ui.openFileItem")) return false;
  const path = await findCopy(reference);
  return path ? openPath(path) : false;
}

export async function openPath(path: string): Promise<boolean> {
  const failure = await platform.call("ui.openFileItem", path);
  if (failure) fail(failure);
  return !failure;
}

export async function showFileInFolder(reference: FileReference): Promise<boolean> {
  if (!platform.has("ui.showItemInFolder")) return false;
  const path = await findCopy(reference);
  if (path) await platform.call("ui.showItemInFolder", path);
  return Boolean(path);
}

/** @param id id of the peer-to-peer transfer */
export async function showFileInExplorer(id: string): Promise<boolean> {
  const path = await getP2pFilePath(id);
  if (path && (await platform.call("fs.pathExists", path))) {
    await platform.call("ui.showItemInFolder", path);
    return true;
  }
  warn(lang.string("file.rtc.notFound"));
  return false;
}

export function previewImageFile(reference: FileReference): void {
  const file = getFileData(reference);
  if (!file) return;
  const { cgid, messageID, gid } = file;
  void perform(() =>
    executeCommand("viewChatMessageImage", cgid, messageID, { id: `imageFile-${gid}` }),
  );
}

export function previewMediaFile(reference: FileReference): void {
  const file = getFileData(reference);
  const src = file?.getRemoteUrl({ preview: true });
  if (!file || !src) return;
  const { previewType: mediaType, name: title, gid } = file;
  void perform(() =>
    executeCommand("viewMedia", { current: { src, mediaType, title } }, { id: `mediaFile-${gid}` }),
  );
}

async function fetchContent(file: FileData): Promise<Uint8Array> {
  const address = file.getRemoteUrl({ preview: false });
  if (!address) throw new Error("can't get file url");
  const reply = await fetch(address, { credentials: "same-origin" });
  if (!reply.ok) throw new CodedError(Codes.HTTP_STATUS_ERROR, { status: reply.status });
  return new Uint8Array(await reply.arrayBuffer());
}

async function readText(file: FileData, showWarning = warn): Promise<string> {
  const { text, isSure } = decodeText(await fetchContent(file));
  if (!isSure) showWarning(lang.string("file.preview.warning"));
  return text;
}

export function previewTextFile(
  reference: FileReference,
  type: "text" | "markdown" | "code" = "text",
): void {
  const file = getFileData(reference);
  if (!file) return;
  const about = {
    type,
    title: file.name,
    text: (showWarning?: typeof warn) => readText(file, showWarning),
  };
  void perform(() => executeCommand("openTextEditor", about, { id: `textFile-${file.gid}` }));
}

export const previewMarkdownFile = (reference: FileReference): void =>
  previewTextFile(reference, "markdown");

export const previewCodeFile = (reference: FileReference): void =>
  previewTextFile(reference, "code");

/** The address contains a signature, so it is only passed to the window itself. */
function openInWebview(
  file: FileData | null,
  id: string,
  options: Omit<WebviewWindowOptions, "id" | "source">,
): void {
  if (!file?.getRemoteUrl({ preview: true })) return;
  const source = () => file.getRemoteUrl({ preview: true });
  void perform(() =>
    executeCommand("openWebviewWindow", {
      id: `${id}-${file.gid}`,
      title: file.name,
      source,
      ...options,
    }),
  );
}

const PDF_BACKGROUND = "#323639";

export function previewPdfFile(reference: FileReference): void {
  openInWebview(getFileData(reference), "pdfFile", {
    favicon: "mdi-file-pdf-box text-red",
    theme: "dark",
    titleBarStyle: { boxShadow: "none", border: "none", background: PDF_BACKGROUND },
    options: {
      style: { background: PDF_BACKGROUND },
      loadingContent: lang.string("file.downloading"),
    },
  });
}

export function previewHtmlFile(reference: FileReference): void {
  openInWebview(getFileData(reference), "htmlFile", {
    favicon: "mdi-web text-blue",
    options: { loadingContent: lang.string("file.downloading") },
    windowOptions: { maximizeAfterShow: true },
  });
}

export function previewMindMapFile(reference: FileReference): void {
  const file = getFileData(reference);
  if (!file) return;
  const { extName: fileExt, name: fileName } = file;
  const fileContent = async () => new TextDecoder().decode(await fetchContent(file));
  void perform(() => executeCommand("openMindMapWindow", { fileExt, fileName, fileContent }));
}

function openDocument(reference: FileReference, edit: boolean): void {
  const file = getFileData(reference);
  if (!file?.id) return;
  const { id, name, messageID, editable, previewType } = file;
  const about = {
    id,
    name,
    editable,
    ...(messageID && { messageID }),
    ...(previewType && { previewType }),
  };
  void perform(() => openInCollabora(about, edit));
}

export const previewOfficeFile = (reference: FileReference): void => openDocument(reference, false);

export const editOfficeFile = (reference: FileReference): void => openDocument(reference, true);

const VIEWERS: Readonly<Record<PreviewType, (file: FileData) => void>> = {
  image: previewImageFile,
  video: previewMediaFile,
  audio: previewMediaFile,
  code: previewCodeFile,
  text: (file) => previewTextFile(file),
  markdown: previewMarkdownFile,
  pdf: previewPdfFile,
  html: previewHtmlFile,
  doc: previewOfficeFile,
  ppt: previewOfficeFile,
  xls: previewOfficeFile,
  mindMap: previewMindMapFile,
};

/** Opens the preview for the file's type. Returns false if there is none. */
export function previewFile(file: FileData): boolean {
  const { previewType } = file;
  if (!previewType) return false;
  VIEWERS[previewType](file);
  return true;
}

registerCommand("previewFile", (_, file) => previewFile(file));
registerCommand("openFile", (_, file) => openFile(file));
registerCommand("saveFile", (_, file) => saveFile(file));
registerCommand("showFileInFolder", (_, file) => showFileInFolder(file));
// Messages about received files contain such links.
registerCommand("showFileInExplorer", (_, id) => showFileInExplorer(id), null, {
  fromContent: true,
});
