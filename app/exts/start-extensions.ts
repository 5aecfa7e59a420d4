/** Starts the code of extensions while the client runs. */
import { Extension } from "./base-extension";
import { getExt } from "./exts";
import { BUILT_IN_MAIN_FILE } from "./package-record";
import { readCodeAhead } from "./vext";

declare global {
  /** Views that extensions offer instead of those of the client, by name. */
  var replaceViews: Record<string, unknown> | undefined;
}

/** Runs the code of an extension. Returns false if it doesn't have to, or not any more. */
export async function attachExtension(extension: Extension): Promise<boolean> {
  const { mainFile, disabled, isModuleLoaded } = extension;
  if (!mainFile || disabled || isModuleLoaded) return false;
  if (mainFile !== BUILT_IN_MAIN_FILE) await readCodeAhead([mainFile]);
  if (getExt(extension.name) !== extension || !extension.attach()) return false;
  if (extension.hasReplaceViews) {
    globalThis.replaceViews = { ...globalThis.replaceViews, ...Object(extension.replaceViews) };
  }
  return true;
}

/**
 * Runs the code of an extension that comes after the client's start, and notifies it of what it has
 * missed.
 */
export async function startExtension(extension: Extension): Promise<void> {
  if (!(await attachExtension(extension))) return;
  extension.tryCallModuleMethod("onReady", extension.proxy);
  if (Extension.user) extension.tryCallModuleMethod("onUserLogin", Extension.user.proxy);
}
