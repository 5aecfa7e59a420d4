/**
 * What an embedded page asks of the client, and how it is done. A page asks by requesting a window,
 * which it never gets.
 */
import { remoteEvents } from "@/constants/remote-events";
import { executeCommandLine } from "@/core/commander";
import type { Stop } from "@/core/events";
import { maskSecrets } from "@/utils/mask-secrets";
import { getClient } from "./client";
import { isCompanyPage, type PageView, readPageRequest } from "./page-rights";

export interface RequestingView extends PageView {
  /** Whether the page is a file that somebody has sent. */
  readonly isChatFile: boolean;
  readonly showAlert: (text: string) => void;
}

const ALERT = "krt://webview/alert/";

/** In milliseconds. Many pages ask again before the client has answered. */
const REPEAT_TIME = 1000;

function getContentsId(webview: HTMLWebViewElement): number | null {
  try {
    return webview.getWebContentsId();
  } catch {
    // It is only there once the page is attached.
    return null;
  }
}

function runCommandLine(line: string, { modalId }: PageView): void {
  if (line.startsWith("updateViewStyle/")) {
    executeCommandLine(line).catch(console.warn);
  } else if (modalId || !/^closeModal\/?$/.test(line)) {
    getClient().openUrl(`krt:${line}`, null, null, { modalId, fromContent: false });
  } else if (window.webviewAPI) {
    // Without an id, the command would close the last dialog of the main window.
    shellAPI.currentWindow.close().catch(console.warn);
  }
}

export function followPageRequests(webview: HTMLWebViewElement, view: RequestingView): Stop {
  /** The address that was loaded, since scripts can change the current one. */
  let page = "";
  let last = { url: "", time: Number.NEGATIVE_INFINITY };
  let lastOpened = Number.NEGATIVE_INFINITY;

  const handleRequest = (url: string): void => {
    if (url.startsWith(ALERT)) {
      view.showAlert(decodeURIComponent(url.slice(ALERT.length)));
      return;
    }
    const time = performance.now();
    if (url === last.url && time - last.time <= REPEAT_TIME) return;
    last = { url, time };
    const isTrusted = !view.isChatFile && isCompanyPage(page, getClient().getCurrentUser());
    const request = readPageRequest(url, view, isTrusted);
    if (!request) {
      console.warn("An embedded page may not ask for this.", maskSecrets(page), maskSecrets(url));
    } else if ("commandLine" in request) {
      runCommandLine(request.commandLine, view);
    } else if (isTrusted || time - lastOpened > REPEAT_TIME) {
      // Nobody means to open several pages at once, but a page could do so without a click.
      lastOpened = time;
      getClient().openUrl(request.address, null, null, { fromContent: true });
    }
  };

  const receive = (_event: unknown, contentsId: number, { url }: { url: string }): void => {
    if (contentsId !== getContentsId(webview)) return;
    try {
      handleRequest(url);
    } catch (error) {
      console.warn("What an embedded page asks for can't be read.", maskSecrets(url), error);
    }
  };
  const notePage = ({ url }: WebviewEvents["did-navigate"]): void => {
    page = url;
  };
  webview.addEventListener("did-navigate", notePage);
  shellAPI.ipc.on[remoteEvents.WEBVIEW_NEW_WINDOW](receive);
  return () => {
    webview.removeEventListener("did-navigate", notePage);
    shellAPI.ipcOff(remoteEvents.WEBVIEW_NEW_WINDOW, receive);
  };
}
