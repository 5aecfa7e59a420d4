/**
 * The element `<webview>`, which embeds a web page of any origin. These are the members that work
 * both in Electron and on the host. Methods can be called once "dom-ready" has fired.
 */
interface WebviewEvents extends HTMLElementEventMap {
  /** The web contents id is available from here on. */
  "did-attach": Event;
  "did-start-loading": Event;
  "did-stop-loading": Event;
  "did-finish-load": Event;
  /** Also fired for frames inside the page, see `isMainFrame`. Aborted loads have the code -3. */
  "did-fail-load": Electron.DidFailLoadEvent;
  "dom-ready": Event;
  "page-title-updated": Electron.PageTitleUpdatedEvent;
  "page-favicon-updated": Electron.PageFaviconUpdatedEvent;
  /** Not fired for calls of `loadURL` and `reload`. */
  "will-navigate": Electron.WillNavigateEvent;
  "did-navigate": Electron.DidNavigateEvent;
  "did-navigate-in-page": Electron.DidNavigateInPageEvent;
  "render-process-gone": Electron.RenderProcessGoneEvent;
}

type WebviewMembers = Pick<
  Electron.WebviewTag,
  | "canGoBack"
  | "canGoForward"
  | "executeJavaScript"
  | "getTitle"
  | "getURL"
  | "getUserAgent"
  | "getWebContentsId"
  | "goBack"
  | "goForward"
  | "insertCSS"
  | "isLoading"
  | "loadURL"
  | "openDevTools"
  | "reload"
  | "reloadIgnoringCache"
  | "src"
  | "stop"
>;

/** The element's type in React. */
interface HTMLWebViewElement extends WebviewMembers {
  addEventListener<Name extends keyof WebviewEvents>(
    name: Name,
    listener: (event: WebviewEvents[Name]) => void,
    options?: AddEventListenerOptions,
  ): void;
  removeEventListener<Name extends keyof WebviewEvents>(
    name: Name,
    listener: (event: WebviewEvents[Name]) => void,
  ): void;
}
