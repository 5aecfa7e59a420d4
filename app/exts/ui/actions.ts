/** What menus and buttons do with extensions, with the messages for the user. */
import { showToast } from "@/components/messager";
import { showConfirm } from "@/components/modal";
import { executeCommand } from "@/core/commander";
import { lang } from "@/core/lang";
import { perform } from "@/core/server/perform";
import { AppExtension } from "@/exts/app-extension";
import type { Extension } from "@/exts/base-extension";
import { openInstallExtensionDialog, reloadDevExtension, uninstallExtension } from "@/exts/manager";
import type { OpenedApp } from "@/exts/opened-app";
import { forgetUnfinishedStart } from "@/exts/unfinished-starts";
import platform from "@/platform";
import { closePagesOf } from "./opened-apps";

declare module "@/core/commander" {
  interface CommandMap {
    /** An extension or its name. */
    showExtensionDialog: [extension: Extension | string, options?: object];
  }
}

const showSuccess = (text: string): unknown => showToast(text, { type: "success", autoHide: true });

const showFailure = (text: string): unknown => showToast(text, { type: "danger" });

/** Lets the user choose a package and installs it. */
export function installExtension(devMode = false): void {
  const showError = (error: unknown) =>
    showFailure(`${lang.string("ext.installFail")}${lang.error(error)}`);
  openInstallExtensionDialog((extension, error) => {
    if (extension) showSuccess(lang.format("ext.installSuccess.format", extension.displayName));
    else if (error) showError(error);
  }, devMode).catch(showError);
}

/** Uninstalls an extension and closes its app. Asks first, unless `confirm` is false. */
export async function tryUninstallExtension(
  extension: Extension,
  confirm: boolean | (() => unknown) = true,
  done = typeof confirm === "function" ? confirm : undefined,
): Promise<void> {
  const { displayName } = extension;
  const question = lang.format("ext.uninstallConfirm.format", displayName);
  if (confirm && !(await showConfirm(question))) return;
  // The app's code is notified while it is still there.
  closePagesOf(extension.name);
  try {
    await uninstallExtension(extension);
  } catch (error) {
    showFailure(lang.error(error));
    return;
  }
  showSuccess(lang.format("ext.uninstallSuccess.format", displayName));
  done?.();
}

export const showExtensionDetailDialog = (
  extension: Extension,
  options?: object,
): Promise<unknown> => executeCommand("showExtensionDialog", extension, options);

/** Shows the manifest in the file manager. Returns false if the extension has no folder. */
export function showDevFolder({ localPath }: Extension): boolean {
  if (!localPath) return false;
  const manifest = localAPI.pathJoin(localPath, "package.json");
  void perform(() => platform.call("ui.showItemInFolder", manifest));
  return true;
}

/** Reads a developer's package again. Returns its new record, or false if that fails. */
export function reloadExtension(extension: Extension): Extension | false {
  forgetUnfinishedStart(extension);
  const reloaded = reloadDevExtension(extension);
  if (reloaded) showSuccess(lang.string("ext.extensions.reloadFinish"));
  else {
    const reason = extension.getError("package.json") ?? "";
    showFailure(`${lang.string("ext.extension.pkgHasError")}${reason}`);
  }
  return reloaded;
}

export function reloadOpenedApp(opened: OpenedApp): void {
  const extension = reloadExtension(opened.app);
  if (extension instanceof AppExtension) opened.updateExt(extension);
}
