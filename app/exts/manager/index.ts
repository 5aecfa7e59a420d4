/** Installs and uninstalls extensions, and switches them on and off. */
import type { Extension } from "@/exts/base-extension";
import extensionsDB, {
  getInstalledExtension,
  removeInstalledExtension,
  saveExtensionData,
} from "@/exts/extensions-db";
import { getExt } from "@/exts/exts";
import { startExtension } from "@/exts/start-extensions";
import platform from "@/platform";
import { CodedError } from "@/utils/coded-error";
import { reloadDevExtension } from "./dev-package";
import {
  installExtensionFromDevDir,
  installExtensionFromFile,
  openInstallExtensionDialog,
} from "./install";
import { createExtensionSavePath, deleteInstalledFolder } from "./package-folder";
import { setExtensionDisabled, setExtensionEnabled } from "./start";

export {
  createExtensionSavePath,
  installExtensionFromDevDir,
  installExtensionFromFile,
  openInstallExtensionDialog,
  reloadDevExtension,
  saveExtensionData,
  setExtensionDisabled,
  setExtensionEnabled,
};

/** Removes an installed extension with its settings. A developer's folder stays. */
export async function uninstallExtension({ name, isRemote }: Extension): Promise<void> {
  // The record is looked up again by name, so an outdated one given here still removes the version
  // in use. A record from the server is never looked up and ends in EXT_NOT_FOUND.
  const extension = isRemote ? undefined : getInstalledExtension(name);
  if (!extension) throw new CodedError("EXT_NOT_FOUND", "EXT_NOT_FOUND");
  // The code stops before its files go. If deleting them fails, the stored record and the settings
  // are still untouched, so the same record can start again while the caller gets the error.
  extension.detach();
  try {
    await deleteInstalledFolder(extension);
  } catch (error) {
    await startExtension(extension);
    throw error;
  }
  // Reached only once the folder is gone or was deliberately left alone, as for a developer's
  // package.
  await removeInstalledExtension(extension);
  extension.deleteConfig();
  // A built-in extension that it had replaced is back.
  const replaced = getExt(name);
  if (replaced) await startExtension(replaced);
}

/**
 * The path is the package's `localPath`, or its install folder if that is empty, so a developer's
 * package shows the README of the working folder.
 */
export const loadExtensionReadmeFile = (extension: Extension): Promise<string> =>
  platform.modules.fs.readFile(localAPI.pathJoin(createExtensionSavePath(extension), "README.md"));

export default {
  db: extensionsDB,
  createSavePath: createExtensionSavePath,
  uninstall: uninstallExtension,
  installExtensionFromFile,
  openInstallDialog: openInstallExtensionDialog,
  loadReadmeMarkdown: loadExtensionReadmeFile,
  installFromDevDir: installExtensionFromDevDir,
  reloadDevExtension,
  setExtensionDisabled,
  setExtensionEnabled,
};
