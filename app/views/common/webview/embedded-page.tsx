import { useEffect, useEffectEvent, useState } from "react";
import config from "@/config";
import { asStop, type Stop } from "@/core/events";
import { nameWebSession } from "@/utils/web-session";
import { getClient } from "./client";
import { followPageRequests } from "./page-requests";
import type { PageView } from "./page-rights";
import type { PageScripts } from "./prepare-page";

/** Tells pages that they run inside the client, and in which version. */
const USER_AGENT = `${navigator.userAgent} tavrix/${config.pkg.name}/${config.pkg.version}`;

/** A session without the user's logins. */
const CHAT_FILE_SESSION = "chat-file";

const ABORTED = -3;

export interface EmbeddedPageProps extends PageView {
  src: string;
  /** Whether the page is a file from a chat. */
  isChatFile: boolean;
  nodeintegration: boolean;
  startScript: string | undefined;
  disableDialogs: boolean;
  /** The element, once it has been rendered. */
  webview: HTMLWebViewElement | null;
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

/**
 * Menus close when the pointer is pressed outside of them. A press inside an embedded page sends no event
 * to this page, so it is repeated here when the embedded page takes the focus.
 */
function repeatPresses(webview: HTMLWebViewElement): Stop {
  const element: unknown = webview;
  const press = () => {
    if (!(element instanceof HTMLElement) || !element.contains(document.activeElement)) return;
    // A hidden page has taken the focus by itself.
    if (!element.checkVisibility({ visibilityProperty: true })) return;
    element.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
    element.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }));
  };
  window.addEventListener("blur", press);
  return () => window.removeEventListener("blur", press);
}

/** As strings, because React omits unknown attributes with a boolean value. */
const describeSettings = ({
  disableDialogs,
  nodeintegration,
  startScript,
}: EmbeddedPageProps): object => ({
  allowpopups: "true",
  ...(startScript && { preload: startScript }),
  ...(nodeintegration && { nodeintegration: "true" }),
  ...(disableDialogs && { webpreferences: "disableDialogs=true" }),
});

/** A web page in a process of its own, with a bridge to the client. */
export default function EmbeddedPage(props: EmbeddedPageProps) {
  const { src, viewId, modalId, app, isChatFile, nodeintegration } = props;
  const { webview, setWebview } = props;
  const current = useEffectEvent(() => props);
  const [session] = useState(() => {
    const user = getClient().getCurrentUser();
    return user ? nameWebSession(user.sidCookieInfo) : undefined;
  });

  useEffect(() => {
    if (!webview) return undefined;
    return asStop(
      repeatPresses(webview),
      listen(webview, {
        "did-start-loading": () => current().onLoading(true),
        // On a busy machine, a page can replace the browser's error page without a reported start.
        "did-navigate": () => current().onLoading(true),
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
  }, [webview]);

  useEffect(() => {
    if (!webview) return undefined;
    const showAlert = (text: string) => current().onAlert(text);
    return followPageRequests(webview, { viewId, modalId, app, isChatFile, showAlert });
  }, [webview, viewId, modalId, app, isChatFile]);

  return (
    <webview
      // Session and access can't be changed later.
      key={`${isChatFile} ${nodeintegration}`}
      ref={setWebview}
      id={viewId}
      src={src}
      useragent={USER_AGENT}
      partition={isChatFile ? CHAT_FILE_SESSION : session}
      {...describeSettings(props)}
    />
  );
}
