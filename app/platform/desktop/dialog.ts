/** File dialogs, and saving to the chosen path. */
import type { OpenDialogOptions, SaveDialogOptions } from "electron";
import { showOpenDialog } from "@/platform/common/open-file";
import { downloadFileWithRequest } from "./download";
import { env } from "./env";
import { toValidName } from "./file-name";
import { fs } from "./fs";
import { writeImage } from "./image";
import { expectDialog } from "./own-dialog";
import { readAsPng, toLocalPath, tryToDecode } from "./picture";
import { writeWhole } from "./whole-file";

const { pathBasename, pathDirname, pathExtname, pathJoin } = localAPI;

export interface SaveOptions extends SaveDialogOptions {
  /** Suggested file name. Folders in it are removed. */
  readonly filename?: string;
  /** File or folder to copy to the chosen path. */
  readonly sourceFilePath?: string;
}

/** Receives the path, null if the user cancelled, or the error if copying failed. */
type OnSaved = (result: string | null | Error) => unknown;

/** The folder of the last saved file. */
let lastFolder = "";

async function askWhereToSave({ filename = "", ...options }: SaveOptions): Promise<string | null> {
  expectDialog();
  const { canceled, filePath } = await shellAPI.showSaveDialog({
    defaultPath: pathJoin(lastFolder || env.desktopPath, toValidName(pathBasename(filename))),
    ...options,
  });
  if (canceled || !filePath) return null;
  lastFolder = pathDirname(filePath);
  return filePath;
}

async function copyTo(source: string, target: string): Promise<void> {
  if (source === target) return;
  if (localAPI.fsIsDirectory(source)) await fs.copy(source, target);
  else await writeWhole(target, (draft) => fs.copyFile(source, draft));
}

/** Resolves when a path has been chosen. Copying may continue after that. */
async function showSaveDialog(
  { sourceFilePath, ...options }: SaveOptions = {},
  callback?: OnSaved,
): Promise<string | null> {
  const path = await askWhereToSave(options);
  if (path === null || !sourceFilePath) {
    callback?.(path);
    return path;
  }
  copyTo(sourceFilePath, path).then(
    () => callback?.(path),
    (error) => {
      if (callback) callback(error);
      else console.error("The file was not saved.", error);
    },
  );
  return path;
}

type Content = string | ((path: string) => string | Promise<string>);

async function showSaveFileDialog(
  content: Content,
  options?: SaveOptions,
  callback?: (path: string | null) => unknown,
): Promise<void> {
  const path = await showSaveDialog(options);
  if (path !== null) {
    const text = typeof content === "function" ? await content(path) : content;
    await writeWhole(path, (draft) => fs.outputFile(draft, text));
  }
  callback?.(path);
}

async function showRemoteOpenDialog(
  options?: OpenDialogOptions,
  callback?: (paths: string[] | null) => unknown,
): Promise<string[] | null> {
  expectDialog();
  const { canceled, filePaths } = await shellAPI.showOpenDialog({
    defaultPath: env.desktopPath,
    properties: ["openFile"],
    ...options,
  });
  const paths = canceled || filePaths.length === 0 ? null : filePaths;
  callback?.(paths);
  return paths;
}

const saveCopy = (options: SaveOptions): Promise<string | null> =>
  new Promise((resolve, reject) => {
    showSaveDialog(options, (result) =>
      result instanceof Error ? reject(result) : resolve(result),
    ).catch(reject);
  });

/** The name that a picture has in the web; an empty text where the address names none. */
function findPictureName(address: string): string {
  const name = tryToDecode(new URL(address).pathname.split("/").at(-1) ?? "");
  return /.\.(?:png|jpe?g|gif|webp|bmp|svg|avif|ico|tiff?)$/i.test(name) ? name : "";
}

/** Saves a picture from a data URL, blob URL, web address or file. */
async function saveAsImageFromUrl(
  url: string,
  type = "",
  ext = "",
  name = "",
): Promise<string | null> {
  const suggest = (ownName: string): SaveOptions => {
    const filename = name || ownName;
    const extension = ext || pathExtname(filename).slice(1) || "*";
    return { filename, filters: [{ name: "Image", extensions: [extension] }] };
  };
  const isWeb = /^https?:/i.test(url);
  const isBlob = url.startsWith("blob:");
  if (!isWeb && !isBlob && !url.startsWith("data:image/") && type !== "base64") {
    const source = toLocalPath(url);
    return saveCopy({ ...suggest(pathBasename(source)), sourceFilePath: source });
  }
  const webName = isWeb ? findPictureName(url) : "";
  const path = await showSaveDialog(suggest(webName || "tavrix-image.png"));
  if (path === null) return null;
  if (isBlob || webName) return downloadFileWithRequest(url, path);
  await writeImage(path, await readAsPng(url));
  return path;
}

export const dialog = {
  showSaveDialog,
  showSaveFileDialog,
  showRemoteOpenDialog,
  showOpenDialog,
  saveAsImageFromUrl,
};
