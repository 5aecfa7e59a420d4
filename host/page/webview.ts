/**
 * The element `<webview>`. The browser doesn't know it, and custom elements can't have this name, so
 * `document.createElement` adds its members. The embedded page is shown by a frame inside a custom
 * element, which notices when it is added to the document or removed.
 */
import type { Calls } from "@host/electron-types";
import type { AttachedGuest, GuestCommand, GuestOperation } from "@host/guests/attach";
import type { GuestState } from "@host/guests/guest";
import type * as Electron from "electron";
import { host } from "./ipc-renderer";

const style = new CSSStyleSheet();
style.replaceSync(`
  :host { display: flex; flex: 1 1 auto; }
  iframe { flex: 1 1 auto; width: 100%; border: 0; }
  /* Pages without a background of their own would lie on black. */
  iframe:fullscreen { background: Canvas; }
`);

/** Has no effect on elements that the page styles itself. */
const defaultStyle = new CSSStyleSheet();
defaultStyle.replaceSync(":where(webview) { display: flex; }");

class WebviewFrame extends HTMLElement {
  onAdded = (): void => {};
  onRemoved = (): void => {};
  readonly #root = this.attachShadow({ mode: "closed", delegatesFocus: true });

  constructor() {
    super();
    this.#root.adoptedStyleSheets = [style];
  }

  connectedCallback(): void {
    this.onAdded();
  }

  disconnectedCallback(): void {
    this.#root.replaceChildren();
    this.onRemoved();
  }

  show(attributes: AttachedGuest["frame"]): void {
    const frame = document.createElement("iframe");
    for (const [name, value] of Object.entries(attributes)) frame.setAttribute(name, value);
    this.#root.replaceChildren(frame);
  }

  drawAgain(): void {
    this.style.display = "none";
    this.getBoundingClientRect();
    this.style.display = "";
  }
}

type EventListener = (name: string, members: object, state: GuestState) => void;
const listeners = new Map<number, EventListener>();

const initialState: GuestState = {
  url: "",
  title: "",
  isLoading: false,
  isErrorPage: false,
  canGoBack: false,
  canGoForward: false,
};

function createMembers(element: HTMLElement, frame: WebviewFrame) {
  /** 0 while the element isn't in the document. */
  let id = 0;
  let state = initialState;

  const tell = (name: string, members: object = {}) =>
    element.dispatchEvent(Object.assign(new Event(name), members));

  let isAttaching = false;
  const attach = async () => {
    const attributes = Object.fromEntries(
      [...element.attributes].map(({ name, value }) => [name, value]),
    );
    // Without an address, the element waits for one.
    if (isAttaching || !frame.isConnected || !attributes.src) return;
    isAttaching = true;
    const guest = (await host.invoke("attach-guest", attributes)) as AttachedGuest | null;
    isAttaching = false;
    if (!guest) return;
    if (!frame.isConnected) {
      host.send("command-guest", guest.id, "close" satisfies GuestCommand);
      return;
    }
    id = guest.id;
    listeners.set(id, (name, members, newState) => {
      // The browser sometimes draws nothing of a page that replaces its error page.
      if (name === "did-navigate" && state.isErrorPage) frame.drawAgain();
      state = newState;
      tell(name, members);
    });
    frame.show(guest.frame);
    tell("did-attach");
    if (element.getAttribute("src") !== attributes.src) load();
  };
  frame.onAdded = attach;
  frame.onRemoved = () => {
    if (id !== 0) host.send("command-guest", id, "close" satisfies GuestCommand);
    listeners.delete(id);
    id = 0;
    state = initialState;
  };

  const getId = () => {
    if (id === 0) throw new Error("The WebView must be attached to the DOM first.");
    return id;
  };
  const command = (name: GuestCommand) => () => host.send("command-guest", getId(), name);
  const ask = async <Result>(name: GuestOperation, ...args: unknown[]) =>
    (await host.invoke("ask-guest", getId(), name, ...args)) as Result;

  const load = () => {
    const url = element.getAttribute("src");
    if (url) members.loadURL(url).catch(() => {});
  };
  new MutationObserver(() => {
    if (id === 0) attach();
    else load();
  }).observe(element, { attributeFilter: ["src"] });

  const members = {
    canGoBack: () => state.canGoBack,
    canGoForward: () => state.canGoForward,
    executeJavaScript: (code: string, userGesture = false) =>
      ask<unknown>("executeJavaScript", code, userGesture),
    getTitle: () => state.title,
    getURL: () => state.url,
    getUserAgent: () => element.getAttribute("useragent") ?? navigator.userAgent,
    getWebContentsId: getId,
    goBack: command("goBack"),
    goForward: command("goForward"),
    insertCSS: (css: string) => ask<string>("insertCSS", css),
    isLoading: () => state.isLoading,
    loadURL: (url: string) => ask<void>("loadURL", url),
    openDevTools: command("openDevTools"),
    reload: command("reload"),
    reloadIgnoringCache: command("reloadIgnoringCache"),
    stop: command("stop"),
  } satisfies Calls<Partial<Electron.WebviewTag>>;
  return members;
}

export function defineWebview(): void {
  customElements.define("webview-frame", WebviewFrame);
  document.adoptedStyleSheets.push(defaultStyle);
  host.on("guest", (_, id: number, ...event: Parameters<EventListener>) =>
    listeners.get(id)?.(...event),
  );
  const createElement = document.createElement.bind(document);
  const create = (name: string, options?: ElementCreationOptions) => {
    const element: HTMLElement = createElement(name, options);
    if (String(name).toLowerCase() !== "webview") return element;
    const frame = new WebviewFrame();
    element.append(frame);
    Object.defineProperty(element, "src", {
      get: () => element.getAttribute("src") ?? "",
      set: (address: string) => element.setAttribute("src", address),
    });
    return Object.assign(element, createMembers(element, frame));
  };
  Object.defineProperty(document, "createElement", { value: create, configurable: true });
}
