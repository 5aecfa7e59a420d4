/**
 * Pages of apps that are files of a package. They have access to the system, so their views load nothing
 * but files of that package.
 */
import { readFileSync } from "node:fs";
import { realpath } from "node:fs/promises";
import { dirname, join } from "node:path";
import { type OnBeforeRequestListenerDetails, session, type WebPreferences } from "electron";
import { isWebAddress } from "@/utils/html-helper";
import { isRecord } from "@/utils/is-record";
import { md5 } from "@/utils/md5";
import { isPathInFolder, readFilePath } from "./window-url";

/** Whether the folder is a package that names one of its files as the page of its app. */
function hasOwnPage(folder: string): boolean {
  try {
    const manifest: unknown = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
    if (!isRecord(manifest)) return false;
    const { webViewUrl } = { ...manifest, ...(isRecord(manifest.vext) && manifest.vext) };
    return typeof webViewUrl === "string" && webViewUrl !== "" && !isWebAddress(webViewUrl);
  } catch {
    return false;
  }
}

/** Returns the folder of the package that a page belongs to. Other files have none. */
export function findPackageFolder(address: string): string | null {
  const path = readFilePath(address);
  if (path === null) return null;
  let folder = dirname(path);
  while (!hasOwnPage(folder)) {
    const parent = dirname(folder);
    if (parent === folder) return null;
    folder = parent;
  }
  return folder;
}

type Request = Pick<OnBeforeRequestListenerDetails, "url" | "resourceType">;

/** Whether a page of the package may load something. Requests for data may go anywhere. */
export async function mayLoad(folder: string | null, request: Request): Promise<boolean> {
  const { url, resourceType } = request;
  if (!url.startsWith("file:")) return resourceType !== "mainFrame" && resourceType !== "subFrame";
  const path = readFilePath(url);
  if (path === null) return false;
  // Links inside the package can lead out of it.
  const target = await realpath(path).catch(() => null);
  // Loading a missing file fails with an error that says so.
  if (target === null) return true;
  return folder !== null && isPathInFolder(target, await realpath(folder));
}

/** Gives a view local access, and a session in which only its package can be loaded. */
export function preparePackagePage(preferences: WebPreferences, address: string): void {
  const folder = findPackageFolder(address);
  const partition = `persist:package-${md5(folder ?? "")}`;
  session.fromPartition(partition).webRequest.onBeforeRequest((details, callback) => {
    mayLoad(folder, details).then(
      (isAllowed) => callback({ cancel: !isAllowed }),
      () => callback({ cancel: true }),
    );
  });
  const hasAccess = folder !== null;
  Object.assign(preferences, {
    partition,
    nodeIntegration: hasAccess,
    contextIsolation: !hasAccess,
    sandbox: !hasAccess,
  } satisfies WebPreferences);
}

/** Whether a link leads from a page of a package to anything else. */
export function leavesPackage(page: string, target: string): boolean {
  const folder = findPackageFolder(page);
  return folder !== null && findPackageFolder(target) !== folder;
}
