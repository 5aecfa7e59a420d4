/**
 * Handles the requests of embedded pages. A page sends a request by opening a window: the window is
 * refused, and its address is reported here.
 */
import type { WindowRequest } from "@/constants/channel-data";
import { remoteEvents } from "@/constants/remote-events";
import { executeCommandLine } from "@/core/commander";
import type { Stop } from "@/core/events";
import { maskSecrets } from "@/utils/mask-secrets";
import { getClient } from "./client";
import { leastRightsOf, type PageView, readPageRequest } from "./page-rights";
import { handOnWheel, WHEEL } from "./wheel";

export interface RequestingView extends PageView {
  /** Whether the page is a file from a chat. */
  readonly isChatFile: boolean;
  readonly showAlert: (text: string) => void;
}

const ALERT = "krt://webview/alert/";

/** Milliseconds in which a repeated request is ignored. */
const REPEAT_TIME = 1000;

function getContentsId(webview: HTMLWebViewElement): number | null {
  try {
    return webview.getWebContentsId();
  } catch {
    // The id only exists once the page is attached.
    return null;
  }
}

function runCommandLine(line: string, { modalId }: PageView): void {
  if (line.startsWith("updateViewStyle/")) {
    executeCommandLine(line).catch(console.warn);
  } else if (modalId || !/^closeModal\/?$/.test(line)) {
    getClient().openUrl(`krt:${line}`, null, null, { modalId, fromContent: false });
  } else if (window.webviewAPI) {
    // The command without an id would close a dialog of the main window.
    shellAPI.currentWindow.close().catch(console.warn);
  }
}

export function followPageRequests(webview: HTMLWebViewElement, view: RequestingView): Stop {
  /** The address of the last loaded document. Scripts can change the current address. */
  let page = "";
  let last = { url: "", time: Number.NEGATIVE_INFINITY };
  let lastOpened = Number.NEGATIVE_INFINITY;

  const handleRequest = ({ url, frames }: WindowRequest): void => {
    if (url.startsWith(ALERT)) {
      view.showAlert(decodeURIComponent(url.slice(ALERT.length)));
      return;
    }
    if (url.startsWith(WHEEL)) {
      handOnWheel(webview, url);
      return;
    }
    const time = performance.now();
    if (url === last.url && time - last.time <= REPEAT_TIME) return;
    last = { url, time };
    const rights = view.isChatFile
      ? "view"
      : leastRightsOf([page, ...frames], getClient().getCurrentUser(), view.app);
    const request = readPageRequest(url, view, rights);
    if (!request) {
      console.warn(
        "An embedded page isn't allowed to send this request.",
        maskSecrets(page),
        maskSecrets(url),
      );
    } else if ("commandLine" in request) {
      runCommandLine(request.commandLine, view);
    } else if (rights === "all" || time - lastOpened > REPEAT_TIME) {
      // Without this limit, a page could open any number of browser tabs without a click.
      lastOpened = time;
      getClient().openUrl(request.address, null, null, { fromContent: true });
    }
  };

  const receive = (_event: unknown, contentsId: number, request: WindowRequest): void => {
    if (contentsId !== getContentsId(webview)) return;
    try {
      handleRequest(request);
    } catch (error) {
      console.warn(
        "The request of an embedded page can't be read.",
        maskSecrets(request.url),
        error,
      );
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
