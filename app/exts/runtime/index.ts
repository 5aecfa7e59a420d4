/**
 * The extension system of a main window. Importing it makes the extension API available; the start
 * of the page then calls `loadExtensionsModules`.
 */
import { asStop, type Stop } from "@/core/events";
import type { NotificationSender } from "@/exts/base-extension";
import { readShippedPackages } from "@/exts/build-in";
import { getExtensionAPINameList, registerExtensionAPI } from "@/exts/extension-api";
import exts, { getExts, initExtensions } from "@/exts/exts";
import { connectExtsRuntime, type ExtsRuntime } from "@/exts/exts-runtime";
import type { InspectorKind } from "@/exts/module-members";
import { registerExtensionAPIs } from "@/exts/register-extension-api";
import { startReplacedViews } from "@/exts/replaced-views";
import { applyExtensionStates, getEntryVisitUrl, startServerExtensions } from "@/exts/server";
import { initThemes } from "@/exts/themes";
import { getOpenedApp, initUI, isCurrentOpenedApp } from "@/exts/ui";
import {
  callExtensionAPI,
  checkExtensionAPIPermission,
  evalCodeFromFile,
  extensionRequire,
} from "@/exts/vext";
import type { UrlInspector } from "@/utils/extension-runtime";
import { isRecord } from "@/utils/is-record";
import { startHooks } from "./hooks";
import { followSession, startShippedExtensions } from "./start-packages";

/**
 * Fills the registry and starts the extensions that belong to the client.
 *
 * @param langLoaded files are already read while the language is loading
 */
export async function loadExtensionsModules(langLoaded?: Promise<void>): Promise<Stop> {
  const [shipped] = await Promise.all([readShippedPackages(), langLoaded]);
  const stop = asStop(
    initExtensions(shipped),
    startHooks(),
    startServerExtensions(),
    followSession(),
  );
  await startShippedExtensions();
  return asStop(stop, startReplacedViews(), initThemes(), initUI());
}

/** Returns the first value that an extension has, in the order of the registry. */
function findFirst<Value>(
  read: (extension: ReturnType<typeof getExts>[number]) => Value | null,
): Value | undefined {
  for (const extension of getExts()) {
    const value = extension.disabled ? null : read(extension);
    if (value !== null) return value;
  }
  return undefined;
}

/** Returns the handler of an extension for a web address. */
export const getExtensionUrlInspector = (
  url: string,
  kind: InspectorKind = "inspect",
): UrlInspector | undefined =>
  // Only asks running code: a link in a message must not start any.
  findFirst((extension) =>
    extension.isModuleLoaded ? extension.getUrlInspector(url, kind) : null,
  );

export const getExtensionUrlOpener = (url: string): UrlInspector | undefined =>
  getExtensionUrlInspector(url, "open");

const hasID = (sender: unknown): sender is { id: string } =>
  isRecord(sender) && typeof sender.id === "string";

/**
 * Returns the sender of a notification if an extension declares it.
 *
 * @param sender an id, or a record to which the declared members are added
 */
export function getNotificationSender(sender: unknown): NotificationSender | undefined {
  if (typeof sender !== "string" && !hasID(sender)) return undefined;
  return findFirst((extension) => extension.getNotificationSender(sender));
}

const runtime = {
  registerExtensionAPI,
  getExtensionAPINameList,
  extensionRequire,
  checkExtensionAPIPermission,
  callExtensionAPI,
  evalCodeFromFile,
  loadModules: loadExtensionsModules,
  getUrlInspector: (url: string) => getExtensionUrlInspector(url),
  getUrlOpener: getExtensionUrlOpener,
  exts,
  applyExtensionStates,
  getEntryVisitUrl,
  getNotificationSender,
  getOpenedApp,
  isCurrentOpenedApp,
} satisfies ExtsRuntime;

connectExtsRuntime(runtime);
registerExtensionAPIs();

export default runtime;
