/** Installs packages from archives and folders, after the user has agreed. */

import type { LayerCallback } from "@/components/display";
import { showConfirm } from "@/components/modal";
import { executeCommand } from "@/core/commander";
import { lang } from "@/core/lang";
import type { Extension } from "@/exts/base-extension";
import { areLocalExtensionsEnabled, findInstalledExtension } from "@/exts/extensions-db";
import { getExt } from "@/exts/exts";
import { hasReservedName } from "@/exts/package";
import { forgetUnfinishedStart } from "@/exts/unfinished-starts";
import platform from "@/platform";
import { CodedError } from "@/utils/coded-error";
import { compareVersions } from "@/utils/version";
import {
  deleteInstalledFolder,
  getInstallPath,
  replaceFolder,
  withTemporaryFolder,
} from "./package-folder";
import { readPackage } from "./read-package";
import { saveAndStart } from "./start";

declare module "@/core/commander" {
  interface CommandMap {
    /** Resolves with true if the user agrees. */
    showExtensionInstallDialog: [extension: Extension, callback?: LayerCallback];
  }
}

const { fs, dialog } = platform.modules;
const { pathDirname, pathExtname } = localAPI;

function confirmReplacement(earlier: Extension, next: Extension): Promise<boolean> {
  const [before, after] = [earlier.version, next.version];
  if (before && after && compareVersions(before, after) < 0) {
    return showConfirm(lang.format("ext.updateInstall.format", earlier.displayName, before, after));
  }
  const names = [earlier.displayName, before ?? "*", next.displayName, after ?? "*"];
  return showConfirm(lang.format("ext.overrideInstall.format", ...names));
}

/** Reads a package and asks the user. Returns undefined if they refuse. */
async function readWithConsent(folder: string, isDev: boolean): Promise<Extension | undefined> {
  const extension = readPackage(folder, { isDev });
  if (hasReservedName(extension.pkg)) throw new CodedError("EXT_NAME_RESERVED");
  if (getExt(extension.name)?.isRemote) throw new CodedError("EXT_NAME_FROM_SERVER");
  if (extension.hasOwnCode) {
    // While the dialog isn't available, the command returns an error.
    const answer = await executeCommand("showExtensionInstallDialog", extension);
    if (answer !== true) return undefined;
  }
  const earlier = findInstalledExtension(extension.name) ?? getExt(extension.name);
  if (earlier && !(await confirmReplacement(earlier, extension))) return undefined;
  forgetUnfinishedStart(extension);
  return extension;
}

/** The promise of a refused installation is rejected without an error. */
const orRefused = (extension: Extension | undefined): Extension | Promise<never> =>
  extension ?? Promise.reject();

/** Moves a package to its place and starts it. */
async function installCopy(extension: Extension, source: string): Promise<void> {
  const target = getInstallPath(extension);
  await replaceFolder(source, target, () => {
    extension.localPath = target;
    return saveAndStart(extension);
  });
}

async function unpack(file: string, folder: string): Promise<void> {
  try {
    await localAPI.extractZip(file, { dir: folder });
  } catch (error) {
    const isDiskFull = Reflect.get(Object(error), "code") === "ENOSPC";
    throw isDiskFull ? error : CodedError.create(error, "EXT_UNZIP_ERROR");
  }
}

/** @param removeFile deletes the archive once it has been unpacked */
export async function installExtensionFromFile(
  file: string,
  removeFile = false,
): Promise<Extension> {
  return withTemporaryFolder(async (folder) => {
    await unpack(file, folder);
    if (removeFile) await fs.remove(file);
    const extension = await readWithConsent(folder, false);
    if (extension) await installCopy(extension, folder);
    return orRefused(extension);
  });
}

async function installCopyOfFolder(source: string): Promise<Extension> {
  const extension = await readWithConsent(source, false);
  if (extension) {
    await withTemporaryFolder(async (folder) => {
      await fs.copyDir(source, folder);
      await installCopy(extension, folder);
    });
  }
  return orRefused(extension);
}

/** Installs a package that stays in its developer's folder. */
export async function installExtensionFromDevDir(folder: string): Promise<Extension> {
  const extension = await readWithConsent(folder, true);
  if (extension) {
    const earlier = findInstalledExtension(extension.name);
    await saveAndStart(extension);
    // Somebody can also develop the installed copy itself.
    if (earlier && earlier.localPath !== folder) await deleteInstalledFolder(earlier);
  }
  return orRefused(extension);
}

function installFrom(path: string, isDev: boolean): Promise<Extension> {
  switch (pathExtname(path).toLowerCase()) {
    case ".json":
      return (isDev ? installExtensionFromDevDir : installCopyOfFolder)(pathDirname(path));
    case ".vext":
    case ".zip":
      return installExtensionFromFile(path);
    default:
      return Promise.reject("EXT_NOT_EXT_SOURCE");
  }
}

/**
 * Receives the installed extension, or false and the error. There is no error if the user has chosen
 * nothing or refused.
 */
export type OnInstalled = (extension: Extension | false, error?: unknown) => unknown;

/**
 * Lets the user choose a package, and installs it.
 *
 * @param isDev lets them choose the package.json of a developer's folder
 */
export async function openInstallExtensionDialog(
  callback: OnInstalled,
  isDev = false,
): Promise<void> {
  if (!areLocalExtensionsEnabled()) {
    throw new Error(
      "Install extensions failed, because local extension is disabled in this client.",
    );
  }
  dialog.showOpenDialog(isDev ? ".json" : ".vext,.zip", (chosen) => {
    const [file] = chosen ?? [];
    if (!file) callback(false);
    else installFrom(file.path, isDev).then(callback, (error) => callback(false, error));
  });
}
