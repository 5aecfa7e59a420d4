/** Creates the records of extensions. Only this module can mark one as built-in. */
import type { User } from "@/core/profile/user";
import { isRecord } from "@/utils/is-record";
import { AppExtension } from "./app-extension";
import { Extension } from "./base-extension";
import { readExtensionData } from "./extension-data";
import { type ExtensionPackage, isExtensionType, textOf, withoutBuildIn } from "./package";
import { PluginExtension } from "./plugin-extension";
import { ThemeExtension } from "./theme-extension";

export { AppExtension, PluginExtension, ThemeExtension };

const CLASSES = { app: AppExtension, plugin: PluginExtension, theme: ThemeExtension };

function classFor({ type, vext }: ExtensionPackage): typeof Extension {
  // Many packages have an unrelated type for other tools, such as "module".
  const known = [type, isRecord(vext) && vext.type].find(isExtensionType);
  return known ? CLASSES[known] : Extension;
}

/**
 * Creates the record of an extension from its manifest.
 *
 * @param source can also be the stored form of a record, if there is no data
 * @throws if the manifest states two different types
 */
export function createExtension(
  source: ExtensionPackage,
  data: unknown = null,
  isBuildIn = false,
): Extension {
  if (isRecord(source.pkg) && !data) return createExtension(source.pkg, source.data ?? {});
  const manifest = withoutBuildIn(source);
  const record = readExtensionData(data);
  if (isBuildIn === true && isRecord(source.buildIn)) {
    manifest.buildIn = source.buildIn;
    const localPath = textOf(source.buildIn.localPath);
    if (localPath) record.localPath = localPath;
  }
  return new (classFor(manifest))(manifest, record);
}

/** Like `createExtension`, but reports unreadable packages and returns undefined for them. */
export function tryCreateExtension(
  source: unknown,
  data?: unknown,
  isBuildIn?: boolean,
): Extension | undefined {
  try {
    if (!isRecord(source)) throw new TypeError("The manifest of an extension must be a record.");
    return createExtension(source, data, isBuildIn);
  } catch (error) {
    console.error("An extension can't be read.", error, source);
    return undefined;
  }
}

/** @param user null after a logout */
export function setExtensionUser(user: User | null): void {
  Extension.user = user;
}

export default Extension;
