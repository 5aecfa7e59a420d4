/** Packages that run in place in a developer's folder. */
import type { Extension } from "@/exts/base-extension";
import { removeInstalledExtension } from "@/exts/extensions-db";
import { getExt, triggerExtensionChange } from "@/exts/exts";
import { readPackage } from "./read-package";
import { saveAndStart } from "./start";

function readAgain({ name, data, localPath = "" }: Extension): Extension {
  const next = readPackage(localPath, data);
  // The folder is often a copy of another package, whose name the developer changes later.
  if (next.name !== name && getExt(next.name)) {
    throw new Error(`Another extension is already named "${next.name}".`);
  }
  return next;
}

async function replace(extension: Extension, next: Extension): Promise<void> {
  if (next.name === extension.name) return saveAndStart(next);
  extension.detach();
  extension.deleteConfig();
  await Promise.all([removeInstalledExtension(extension), saveAndStart(next)]);
}

/**
 * Reads a developer's package again. Returns its new record, whose code runs if that needs no
 * restart. If the package can't be read, the old one goes on, its record says why, and the result is
 * false.
 */
export function reloadDevExtension(extension: Extension): Extension | false {
  const { localPath } = extension;
  if (!extension.isDev || !localPath) return false;
  try {
    const next = readAgain(extension);
    replace(extension, next).catch((error) => next.addError("reload", error, true));
    console.color("Extension Reload for Dev", "greenBg", next.name, "greenPale");
    return next;
  } catch (error) {
    extension.addError("package.json", String(error), true);
    triggerExtensionChange(extension);
    return false;
  }
}
