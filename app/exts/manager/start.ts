/** Adds extensions and switches them on and off. */
import { getCurrentUser } from "@/core/profile";
import type { Extension } from "@/exts/base-extension";
import { saveExtensionData, saveInstalledExtension } from "@/exts/extensions-db";
import { getExt } from "@/exts/exts";
import { startExtension } from "@/exts/start-extensions";
import { forgetUnfinishedStart } from "@/exts/unfinished-starts";

/**
 * Saves an extension in place of the one that has its name, and starts its code if that needs no
 * restart. If saving fails, the earlier one goes on.
 */
export async function saveAndStart(extension: Extension): Promise<void> {
  const earlier = getExt(extension.name);
  try {
    // Code can only remove its commands and menus while its own record is in the registry.
    await saveInstalledExtension(extension, true, () => earlier?.detach());
  } catch (error) {
    if (earlier) await startExtension(earlier);
    throw error;
  }
  await startExtension(extension);
}

/**
 * Other clients of the account follow choices about the company's extensions. A state that comes out
 * of the settings isn't written back, because it could replace a newer one.
 */
function shareChoice(name: string, disabled: boolean): void {
  const config = getCurrentUser()?.config;
  if (config && config.extsState[name] !== disabled) config.addExtStateToConfig({ name, disabled });
}

/** Returns the record in use. An update can have replaced the given one while its menu was open. */
function findLatest(extension: Extension): Extension {
  const latest = getExt(extension.name);
  return latest?.isRemote === extension.isRemote ? latest : extension;
}

/** @param force applies the state again if the extension already has it */
export function setExtensionDisabled(given: Extension, disabled = true, force = false): void {
  const extension = findLatest(given);
  if (disabled !== extension.disabled || force) {
    if (extension.isRemote) shareChoice(extension.name, disabled);
    if (disabled) extension.detach();
    extension.disabled = disabled;
    // The server's packages start once they have been downloaded.
    if (extension.available) void startExtension(extension);
  }
  saveExtensionData(extension);
}

/** For the user's own choice, so an extension that the client has kept off starts again, too. */
export function setExtensionEnabled(given: Extension): void {
  const extension = findLatest(given);
  forgetUnfinishedStart(extension);
  if (!extension.disabled && extension.available) void startExtension(extension);
  setExtensionDisabled(extension, false);
}
