import { isAbsolute, join, relative, sep } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";

export const PAGE_FILE = "index.html";
/** Page of the screenshot overlays. */
export const OVERLAY_FILE = join("screenshot", "index.html");

interface WindowUrlOptions {
  params?: string | Record<string, string>;
  hash?: string;
}

const addQuery = (url: string, query: string): string =>
  query === "" ? url : `${url}${url.includes("?") ? "&" : "?"}${query}`;

/** Resolves a path relative to the application folder, with an optional query. */
function resolveUrl(url: string, folder: string): string {
  if (/^(file|https?):\/\//.test(url)) return url;
  const [path = ""] = url.split("?", 1);
  return pathToFileURL(join(folder, path)).href + url.slice(path.length);
}

export function buildWindowUrl(
  url: string,
  { params = "", hash }: WindowUrlOptions,
  folder: string,
  { REACT_PERF, BROWSER_URL_PARAMS = "" }: NodeJS.ProcessEnv = process.env,
): string {
  const query = typeof params === "string" ? params : new URLSearchParams(params).toString();
  const address = [REACT_PERF ? "react_perf" : "", BROWSER_URL_PARAMS, query].reduce(
    addQuery,
    resolveUrl(url, folder),
  );
  return hash ? `${address}#${hash}` : address;
}

/** The address of a main window's page. "{type}" and "{name}" are replaced later. */
export function getMainPageUrl(
  { HOT = "", HOT_SERVER = "", HTTPS = "" }: NodeJS.ProcessEnv = process.env,
): string {
  const environment = new URLSearchParams({ HOT, HOT_SERVER, HTTPS });
  return `${PAGE_FILE}?ENTRY={type}&WIN_NAME={name}&PARENT_WIN_NAME=&${environment}`;
}

/** Returns null for addresses that aren't files of this machine. */
export function readFilePath(address: string): string | null {
  try {
    return fileURLToPath(address);
  } catch {
    return null;
  }
}

/** Whether the path lies inside the folder. Both are normalised first. */
export function isPathInFolder(path: string, folder: string): boolean {
  const way = relative(folder, path);
  return way !== "" && way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/** Whether the address points to a file inside the folder. */
export function isInFolder(address: string, folder: string): boolean {
  const path = readFilePath(address);
  return path !== null && isPathInFolder(path, folder);
}

/** Whether the address is that of the application's page file. */
export function isPageFile(address: string, folder: string, file = PAGE_FILE): boolean {
  const path = readFilePath(address);
  // On Windows, the browser writes the drive's letter in capitals, and the folder's path may not.
  return path !== null && relative(join(folder, file), path) === "";
}

export function readWindowQuery(address: string): { name: string; type: string } {
  const query = URL.canParse(address) ? new URL(address).searchParams : new URLSearchParams();
  return { name: query.get("WIN_NAME") ?? "", type: query.get("ENTRY") ?? "" };
}
