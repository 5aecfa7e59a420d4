/** Starts the code of extensions. */
import type { Extension } from "./base-extension";
import { getExt, triggerExtensionChange } from "./exts";
import { BUILT_IN_MAIN_FILE } from "./package-record";
import { loadExtensionAPIs } from "./register-extension-api";
import { waitForTurn } from "./unfinished-starts";
import { readCodeAhead } from "./vext";

/**
 * Loads the code of an extension and what that uses of the client. Returns whether the code still has
 * to run.
 */
async function prepare(extension: Extension): Promise<boolean> {
  const { mainFile, disabled, isModuleLoaded } = extension;
  if (!mainFile || disabled || isModuleLoaded) return false;
  if (mainFile !== BUILT_IN_MAIN_FILE) {
    await loadExtensionAPIs(extension);
    await readCodeAhead([mainFile]);
  }
  await waitForTurn(extension);
  return getExt(extension.name) === extension;
}

async function start(extension: Extension, run: () => boolean): Promise<boolean> {
  const isStarted = (await prepare(extension)) && run();
  // The app's view and its items on the navbar need the code.
  if (isStarted) triggerExtensionChange(extension);
  return isStarted;
}

/** Runs the code of an extension with the client's start. Returns false if it doesn't have to. */
export const attachExtension = (extension: Extension): Promise<boolean> =>
  start(extension, () => extension.attach());

/** Runs the code of an extension while the client is running. Does nothing if that needs a restart. */
export async function startExtension(extension: Extension): Promise<void> {
  if (extension.canStartNow) await start(extension, () => extension.hotAttach());
}
