/** Starts the code of extensions while the client runs. */
import type { Extension } from "./base-extension";
import { getExt } from "./exts";
import { BUILT_IN_MAIN_FILE } from "./package-record";
import { loadExtensionAPIs } from "./register-extension-api";
import { readCodeAhead } from "./vext";

declare global {
  /** Views that extensions offer instead of those of the client, by name. */
  var replaceViews: Record<string, unknown> | undefined;
}

/** Runs the code of an extension. Returns false if it doesn't have to, or not any more. */
export async function attachExtension(extension: Extension): Promise<boolean> {
  const { mainFile, disabled, isModuleLoaded } = extension;
  if (!mainFile || disabled || isModuleLoaded) return false;
  if (mainFile !== BUILT_IN_MAIN_FILE) {
    await loadExtensionAPIs(extension);
    await readCodeAhead([mainFile]);
  }
  if (getExt(extension.name) !== extension || !extension.attach()) return false;
  if (extension.hasReplaceViews) {
    globalThis.replaceViews = { ...globalThis.replaceViews, ...Object(extension.replaceViews) };
  }
  return true;
}

/** Like `attachExtension`, while the client is running. Does nothing if that needs a restart. */
export async function startExtension(extension: Extension): Promise<void> {
  if (extension.canStartNow && (await attachExtension(extension))) extension.catchUp();
}
