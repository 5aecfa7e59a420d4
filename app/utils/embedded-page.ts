/** Reads the state of an embedded page. Its methods throw errors until the first page has loaded. */

export interface PageSteps {
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
}

/** Returns null before the first page has loaded. */
export function readSteps(webview: HTMLWebViewElement): PageSteps | null {
  try {
    return { canGoBack: webview.canGoBack(), canGoForward: webview.canGoForward() };
  } catch {
    return null;
  }
}

/** Returns an empty text before the first page has loaded. */
export function readAddress(webview: HTMLWebViewElement): string {
  try {
    return webview.getURL();
  } catch {
    return "";
  }
}
