import { useEffect, useEffectEvent, useState } from "react";
import config from "@/config";
import { asStop, type Stop } from "@/core/events";
import { followPageRequests } from "./page-requests";
import type { PageView } from "./page-rights";
import type { PageScripts } from "./prepare-page";

/** A page of the client can tell by it that it runs there, and in which build. */
const USER_AGENT = `${navigator.userAgent} tavrix/${config.pkg.name}/${config.pkg.version}`;

/** A session without the user's logins. */
const CHAT_FILE_SESSION = "chat-file";

const ABORTED = -3;

export interface EmbeddedPageProps extends PageView {
  src: string;
  /** Whether the page is a file that somebody has sent. */
  isChatFile: boolean;
  disableDialogs: boolean;
  setWebview: (element: HTMLWebViewElement | null) => void;
  onLoading(isLoading: boolean): void;
  onDomReady(page: PageScripts): void;
  /** @param code Chromium's number, such as -105 */
  onFailure(code: number, description: string, address: string): void;
  onTitle(title: string, isExplicit: boolean): void;
  onNavigate: ((address: string, event: Event) => unknown) | undefined;
  onAlert(text: string): void;
}

type Listeners = {
  readonly [Name in keyof WebviewEvents]?: (event: WebviewEvents[Name]) => void;
};

function listen(webview: HTMLWebViewElement, listeners: Listeners): Stop {
  const entries = Object.entries(listeners) as [keyof WebviewEvents, () => void][];
  for (const entry of entries) webview.addEventListener(...entry);
  return () => {
    for (const entry of entries) webview.removeEventListener(...entry);
  };
}

const scriptsOf = (webview: HTMLWebViewElement): PageScripts => ({
  insertCSS: (css) => webview.insertCSS(css).catch(console.warn),
  run: (code, userGesture) => webview.executeJavaScript(code, userGesture),
});

/** Menus close at a press anywhere else, but of one in an embedded page they hear nothing. */
function pressForMenus(webview: HTMLWebViewElement): Stop {
  const element: unknown = webview;
  const press = () => {
    if (!(element instanceof HTMLElement) || !element.contains(document.activeElement)) return;
    element.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
    element.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }));
  };
  window.addEventListener("blur", press);
  return () => window.removeEventListener("blur", press);
}

/** React leaves out those that it doesn't know unless their value is a text. */
const describeSettings = (disableDialogs: boolean): object => ({
  allowpopups: "true",
  ...(disableDialogs && { webpreferences: "disableDialogs=true" }),
});

/** A web page with a process of its own, which can ask the client for something by its bridge. */
export default function EmbeddedPage(props: EmbeddedPageProps) {
  const { src, viewId, modalId, isChatFile, disableDialogs, setWebview } = props;
  const [webview, setElement] = useState<HTMLWebViewElement | null>(null);
  const current = useEffectEvent(() => props);

  useEffect(() => {
    setWebview(webview);
    if (!webview) return undefined;
    return asStop(
      pressForMenus(webview),
      listen(webview, {
        "did-start-loading": () => current().onLoading(true),
        "did-finish-load": () => current().onLoading(false),
        "did-stop-loading": () => current().onLoading(false),
        "did-fail-load": ({ isMainFrame, errorCode, errorDescription, validatedURL }) => {
          if (isMainFrame && errorCode !== ABORTED)
            current().onFailure(errorCode, errorDescription, validatedURL);
        },
        "dom-ready": () => current().onDomReady(scriptsOf(webview)),
        "page-title-updated": ({ title, explicitSet }) => current().onTitle(title, explicitSet),
        "will-navigate": (event) => current().onNavigate?.(event.url, event),
      }),
    );
  }, [webview, setWebview]);

  useEffect(() => {
    if (!webview) return undefined;
    const showAlert = (text: string) => current().onAlert(text);
    return followPageRequests(webview, { viewId, modalId, isChatFile, showAlert });
  }, [webview, viewId, modalId, isChatFile]);

  return (
    <webview
      // The session can't be changed later.
      key={String(isChatFile)}
      ref={setElement}
      id={viewId}
      src={src}
      useragent={USER_AGENT}
      {...(isChatFile && { partition: CHAT_FILE_SESSION })}
      {...describeSettings(disableDialogs)}
    />
  );
}
