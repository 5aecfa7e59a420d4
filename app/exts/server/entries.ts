/** Creates the records of the extensions that the company's server offers. */
import type { User } from "@/core/profile/user";
import type { Extension } from "@/exts/base-extension";
import { createExtension, tryCreateExtension } from "@/exts/extension";
import { type ExtensionPackage, textOf } from "@/exts/package";
import platform from "@/platform";
import { isRecord } from "@/utils/is-record";

/** An entry of the server's list. It has members of the manifest and others. */
export type ServerEntry = ExtensionPackage & { readonly name: string };

export const isServerEntry = (value: unknown): value is ServerEntry =>
  isRecord(value) && textOf(value.name) !== undefined;

const getAccountPath = ({ identify }: User, name: string): string =>
  platform.modules.os.createUserDataPath(identify, name, "extensions");

/**
 * Returns the record of a web app, or one that stands for a package until that is loaded. Undefined
 * for an entry that can't be read.
 */
export function createListed(entry: ServerEntry, user: User): Extension | undefined {
  const { name, logo, data: serverData, ...manifest } = entry;
  const isPackage = textOf(entry.download) !== undefined;
  const page = textOf(entry.webViewUrl);
  const isBrowserApp = entry.appType === "browser";
  return tryCreateExtension(
    {
      ...manifest,
      name,
      icon: logo,
      entryUrl: textOf(entry.entryUrl) ?? page,
      ...(!isPackage && page && { type: "app", appType: isBrowserApp ? "browser" : "webView" }),
    },
    {
      remote: true,
      serverData,
      ...(isPackage
        ? {
            remoteCachePath: getAccountPath(user, `${name}.zip`),
            localPath: getAccountPath(user, name),
          }
        : { remoteLoaded: true }),
    },
  );
}

const definedOf = (members: object): object =>
  Object.fromEntries(Object.entries(members).filter(([, value]) => value !== undefined));

/**
 * Returns the record of a package that has been downloaded.
 *
 * @param listed its record until now
 */
export function createLoaded(
  { vext, ...manifest }: ExtensionPackage,
  { pkg, data }: Extension,
): Extension {
  const { icon, download, md5, entryUrl, entryID, optional } = pkg;
  return createExtension(
    {
      icon,
      ...manifest,
      ...(isRecord(vext) && vext),
      ...definedOf({ download, md5, entryUrl, entryID }),
      // Only the company decides whether people can switch the extension off.
      optional,
    },
    { ...data, remoteLoaded: true },
  );
}
