import { isAbsolute, join, relative, sep } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";

export const PAGE_FILE = "index.html";
/** What people cut out screenshots on. */
export const OVERLAY_FILE = join("screenshot", "index.html");

interface WindowUrlOptions {
  params?: string | Record<string, string>;
  hash?: string;
}

const addQuery = (url: string, query: string): string =>
  query === "" ? url : `${url}${url.includes("?") ? "&" : "?"}${query}`;

/** A relative address names a file of the application folder and may carry a query. */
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

/** The page file's address for a main window; "{type}" and "{name}" are filled in once known. */
export function getMainPageUrl(
  { HOT = "", HOT_SERVER = "", HTTPS = "" }: NodeJS.ProcessEnv = process.env,
): string {
  const environment = new URLSearchParams({ HOT, HOT_SERVER, HTTPS });
  return `${PAGE_FILE}?ENTRY={type}&WIN_NAME={name}&PARENT_WIN_NAME=&${environment}`;
}

function readFilePath(address: string): string | null {
  try {
    return fileURLToPath(address);
  } catch {
    return null;
  }
}

/** Whether an address names a file below this folder, however either of them is written. */
export function isInFolder(address: string, folder: string): boolean {
  const path = readFilePath(address);
  if (path === null) return false;
  const way = relative(folder, path);
  return way !== "" && way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/** Whether an address is that of the one page file that all application windows show. */
export const isPageFile = (address: string, folder: string, file = PAGE_FILE): boolean =>
  readFilePath(address) === join(folder, file);

export function readWindowQuery(address: string): { name: string; type: string } {
  const query = URL.canParse(address) ? new URL(address).searchParams : new URLSearchParams();
  return { name: query.get("WIN_NAME") ?? "", type: query.get("ENTRY") ?? "" };
}
