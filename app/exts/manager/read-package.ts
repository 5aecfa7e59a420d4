/** Reads the manifests of packages that are being installed. */
import type { Extension } from "@/exts/base-extension";
import { createExtension } from "@/exts/extension";
import type { ExtensionData } from "@/exts/extension-data";
import platform from "@/platform";
import { CodedError } from "@/utils/coded-error";
import { isRecord } from "@/utils/is-record";

const { fs } = platform.modules;

/** @throws if the folder has no valid manifest */
export function readPackage(folder: string, data: ExtensionData): Extension {
  try {
    const path = localAPI.pathJoin(folder, "package.json");
    const manifest = fs.readJsonSync(path, { throws: true });
    if (!isRecord(manifest)) throw new TypeError("The manifest must be an object.");
    return createExtension(manifest, { ...data, localPath: folder });
  } catch (error) {
    throw CodedError.create(error, "EXT_PACKAGE_INVALID");
  }
}
