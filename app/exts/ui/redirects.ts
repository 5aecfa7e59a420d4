/** The addresses to which an app's page can be redirected. */
import type { AppExtension } from "@/exts/app-extension";
import { isWebAddress } from "@/utils/html-helper";
import { toFileAddress } from "@/utils/url-helper";

/** Returns the path of a file address after resolving it, or undefined for other addresses. */
function filePathOf(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined;
  const { protocol, host, pathname } = new URL(address);
  // Escaped slashes could contain steps to other folders, which aren't resolved.
  if (protocol !== "file:" || host || /%(?:2f|5c|00)/i.test(pathname)) return undefined;
  try {
    return decodeURIComponent(pathname);
  } catch {
    return undefined;
  }
}

/** Whether an address is a file in the folder of the app's package. */
export function isFileOfApp({ localPath }: AppExtension, address: string): boolean {
  const folder = localPath && filePathOf(toFileAddress(`${localPath}/`));
  return Boolean(folder && filePathOf(address)?.startsWith(folder));
}

/** Only pages of a package can be redirected to its files, because those get local access. */
export const canRedirect = (app: AppExtension, url: string): boolean =>
  (isWebAddress(url) && URL.canParse(url)) || (app.isLocalWebView && isFileOfApp(app, url));

const originOf = (address = ""): string | null =>
  isWebAddress(address) && URL.canParse(address) ? new URL(address).origin : null;

/** Whether a page belongs to the site of the app's own page. */
export function isOnSiteOfApp(app: AppExtension, url: string): boolean {
  const origin = originOf(url);
  if (origin === null) return isFileOfApp(app, url);
  return [app.webViewUrl, app.entryUrl].some((page) => originOf(page) === origin);
}
