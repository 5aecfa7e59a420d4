/** The `WebContents` class: loading, scripts, messages, edit commands and events of a page. */
import { relative } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import type * as Electron from "electron";
import { createCancellableEvent } from "./cancellable-event";
import { type Greeting, greetingAddress, hostPrefix } from "./channel/messages";
import { type PageLink, pageOrigin, pageServer } from "./channel/server";
import type { Calls } from "./electron-types";
import type { EngineSession } from "./engine/connection";
import { engine, type NewPage } from "./engine/engine";
import type { PausedRequest } from "./engine/protocol";
import {
  hostCalls,
  type InvokeEvent,
  ipcMain,
  type MessageEvent,
  type PageFrame,
} from "./ipc-main";
import { allContents, PageContents, withoutHash } from "./page-contents";
import { PageFrames } from "./page-frames";
import { applicationFolder } from "./paths";
import { webRequest } from "./web-request";

/** Implemented by the window that contains the page. */
export interface PageOwner {
  readonly icon: string | null;
  /** Called synchronously while the browser waits for an answer. */
  mayClose(): boolean;
  handleClosed(): void;
}

/** Size of the page in CSS pixels, and the number of device pixels in one of them. */
export interface View {
  width: number;
  height: number;
  scale: number;
}

const normalize = (url: string): string => (URL.canParse(url) ? new URL(url).href : url);

function isApplicationPage(url: string): boolean {
  if (!URL.canParse(url) || new URL(url).protocol !== "file:") return false;
  const path = relative(applicationFolder, fileURLToPath(url));
  return path !== "" && !path.startsWith("..");
}

export class WebContents extends PageContents {
  readonly mainFrame: PageFrame;
  readonly frames = new PageFrames(this);
  #owner: PageOwner;
  #expectedUrl = "";
  #targetId = "";
  #page: Promise<EngineSession>;
  #attach: (session: EngineSession) => void = () => {};
  #isAttached = false;
  #link: PageLink | null = null;
  #isLeaving = false;
  #isLoading = false;
  #zoom = 1;
  #hasZoomed = false;
  #view: View = { width: 800, height: 600, scale: 1 };

  constructor(owner: PageOwner) {
    super();
    this.#owner = owner;
    this.#page = new Promise((resolve) => {
      this.#attach = resolve;
    });
    const contents = this;
    this.mainFrame = {
      get url() {
        return contents.getURL();
      },
      get origin() {
        return URL.canParse(contents.getURL()) ? pageOrigin : "";
      },
      parent: null,
      get top() {
        return this;
      },
      isDestroyed: () => contents.isDestroyed(),
    };
  }

  /** Takes over a new page from the browser and resumes it. */
  attach({ target, session }: NewPage, expectedUrl: string): void {
    this.#targetId = target.targetId;
    this.#isAttached = true;
    this.#expectedUrl = withoutHash(normalize(expectedUrl));
    session.on("Fetch.requestPaused", (paused) => {
      this.#handlePaused(session, paused).catch((error) => this.reportFailure(error));
    });
    session.on("Page.frameStartedNavigating", ({ frameId, navigationType }) => {
      if (this.isMainFrame(frameId)) this.#isLeaving = !/sameDocument/i.test(navigationType);
    });
    session.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (this.isMainFrame(frameId)) this.#isLeaving = false;
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId) return;
      this.url = `${frame.url}${frame.urlFragment ?? ""}`;
      this.hasCrashed = false;
      this.#isLeaving = false;
      this.#isLoading = true;
      if (frame.unreachableUrl)
        this.emit("did-fail-load", {}, -2, "ERR_FAILED", frame.unreachableUrl, true);
      else this.emit("did-navigate", {}, this.url);
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (!this.isMainFrame(frameId)) return;
      this.url = url;
      this.emit("did-navigate-in-page", {}, url, true);
    });
    session.on("Page.domContentEventFired", () => {
      // Browsers only fire "beforeunload" after a user gesture, and closing depends on that event.
      session.send("Runtime.evaluate", { expression: "0", userGesture: true }).catch(() => {});
      this.emit("dom-ready", {});
    });
    session.on("Page.loadEventFired", () => {
      this.#isLoading = false;
      this.emit("did-finish-load", {});
    });
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      // Navigations and reloads also cause this dialog; they are always accepted. Other dialogs are
      // shown to the user.
      if (type !== "beforeunload") return;
      const accept = this.#isLeaving || this.#owner.mayClose();
      session.send("Page.handleJavaScriptDialog", { accept }).catch(() => {});
    });
    session.on("Target.targetInfoChanged", ({ targetInfo }) => {
      const { title } = targetInfo;
      if (title === this.title) return;
      this.title = title;
      this.emit("page-title-updated", createCancellableEvent({}), title, true);
    });
    session.on("Target.targetCrashed", ({ status, errorCode }) => {
      this.hasCrashed = true;
      this.#dropLink();
      const reason = status === "killed" ? "killed" : "crashed";
      this.emit("render-process-gone", {}, { reason, exitCode: errorCode });
    });
    session.on("Target.targetDestroyed", () => this.#handleDestroyed());

    const failed = (error: unknown) => this.reportFailure(error);
    session.send("Fetch.enable", { patterns: this.#patterns }).catch(failed);
    session.send("Page.enable").catch(failed);
    this.frames.follow(session);
    session.send("Runtime.runIfWaitingForDebugger").catch(failed);
    this.#attach(session);
  }

  get targetId(): string {
    return this.#targetId;
  }

  /** Resolves when the page exists. */
  get page(): Promise<EngineSession> {
    return this.#page;
  }

  protected get inputSession(): Promise<EngineSession> {
    return this.#page;
  }

  isMainFrame(frameId: string): boolean {
    return frameId === this.#targetId;
  }

  async loadURL(url: string): Promise<void> {
    const loaded = this.whenLoaded(url);
    this.url = url;
    this.#expectedUrl = withoutHash(normalize(url));
    if (this.#isAttached) {
      this.#isLeaving = true;
      await (await this.#page).send("Page.navigate", { url });
    } else
      engine.open(url).catch((error) => this.emit("did-fail-load", {}, -2, error.message, url));
    await loaded;
  }

  setTitle(title: string): void {
    const expression = `void (document.title = ${JSON.stringify(title)})`;
    this.run("Runtime.evaluate", { expression });
  }
  getType = (): "window" => "window";
  isLoading = (): boolean => this.#isLoading;

  reload(): void {
    this.#isLeaving = true;
    this.hasCrashed = false;
    this.run("Page.reload");
  }

  reloadIgnoringCache(): void {
    this.#isLeaving = true;
    this.run("Page.reload", { ignoreCache: true });
  }

  stop(): void {
    this.run("Page.stopLoading");
  }

  /** Messages are lost while the page isn't connected, as in Electron. */
  send(channel: string, ...args: unknown[]): void {
    if (this.isClosed) throw new TypeError("Object has been destroyed");
    this.#link?.push(channel, ...args);
  }

  getZoomFactor = (): number => this.#zoom;

  setZoomFactor(factor: number): void {
    if (!(factor > 0)) throw new Error("'zoomFactor' must be a double greater than 0.0");
    if (factor === this.#zoom) return;
    this.#zoom = factor;
    // Stays true, because clearing the override later would leave the page at its old size.
    this.#hasZoomed = true;
    this.#applyZoom();
  }

  /** Called when the window's size changes. */
  setView(view: View): void {
    this.#view = view;
    if (this.#hasZoomed) this.#applyZoom();
  }

  /** Zooms by changing the layout size and scaling the result to the window. */
  #applyZoom() {
    const { width, height, scale } = this.#view;
    this.run("Emulation.setDeviceMetricsOverride", {
      width: Math.ceil(width / this.#zoom),
      height: Math.ceil(height / this.#zoom),
      deviceScaleFactor: scale * this.#zoom,
      mobile: false,
      scale: this.#zoom,
      // Otherwise only a part of the page is drawn, as large as the layout.
      dontSetVisibleSize: true,
    });
  }

  forcefullyCrashRenderer(): void {
    // The crashed page doesn't answer the command.
    this.#page.then((page) => page.send("Page.crash")).catch(() => {});
  }

  /**
   * Returns the paths of files that the page has stored under this key; empty for files that aren't
   * on the disk.
   */
  async findPaths(key: number, count: number): Promise<string[]> {
    const page = await this.#page;
    const find = async (_: unknown, index: number) => {
      const expression = `hostFiles(${Number(key)})[${index}]`;
      const { result } = await page.send("Runtime.evaluate", { expression });
      const { objectId } = result;
      if (!objectId) return "";
      const { path } = await page.send("DOM.getFileInfo", { objectId });
      page.send("Runtime.releaseObject", { objectId }).catch(() => {});
      return path;
    };
    return Promise.all(Array.from({ length: count }, find));
  }

  /** Changes the sandbox of a frame for its next page; null removes it. */
  async changeFrameSandbox(frameId: string, sandbox: string | null): Promise<void> {
    const page = await this.#page;
    const { backendNodeId } = await page.send("DOM.getFrameOwner", { frameId });
    const { object } = await page.send("DOM.resolveNode", { backendNodeId });
    const { objectId = "" } = object;
    await page.send("Runtime.callFunctionOn", {
      objectId,
      functionDeclaration: `function (value) {
        if (value === null) this.removeAttribute("sandbox");
        else this.setAttribute("sandbox", value);
      }`,
      arguments: [{ value: sandbox }],
    });
    await page.send("Runtime.releaseObject", { objectId });
  }

  /** Opens an empty window without the page's scripts noticing. */
  async openEmptyPage(): Promise<void> {
    const page = await this.#page;
    const { executionContextId: contextId } = await page.send("Page.createIsolatedWorld", {
      frameId: this.#targetId,
    });
    const expression = 'open("about:blank", "_blank", "popup")';
    await page.send("Runtime.evaluate", { contextId, expression, userGesture: true });
  }

  /** Closes the page without a "beforeunload" event. */
  close(): void {
    if (this.isClosed) return;
    this.#page.then(() =>
      engine.browser.send("Target.closeTarget", { targetId: this.#targetId }).catch(() => {}),
    );
  }

  /** Called when the window closes before its page exists, or when the browser has ended. */
  abandon(): void {
    this.#handleDestroyed();
  }

  get #patterns() {
    return [
      { urlPattern: `${greetingAddress}*`, requestStage: "Request" },
      { resourceType: "Document", requestStage: "Request" },
      ...webRequest.patterns,
    ];
  }

  /** Called when the request rules have changed. */
  renewPatterns(): void {
    if (this.#isAttached) this.run("Fetch.enable", { patterns: this.#patterns });
  }

  async #handlePaused(session: EngineSession, paused: PausedRequest) {
    const { request, requestId, resourceType, frameId } = paused;
    if (request.url.startsWith(greetingAddress)) return this.#greet(session, paused);
    if (resourceType !== "Document") return webRequest.handle(this, session, paused);
    if (this.frames.handleRequest(request.url, frameId)) {
      const responseHeaders = [{ name: "Content-Type", value: "text/html" }];
      return session.send("Fetch.fulfillRequest", {
        requestId,
        responseCode: 200,
        responseHeaders,
      });
    }
    if (this.#mayLoadDocument(paused)) return session.send("Fetch.continueRequest", { requestId });
    // "Aborted" keeps the current page; "BlockedByClient" shows an error inside the frame.
    const errorReason = this.isMainFrame(frameId) ? "Aborted" : "BlockedByClient";
    await session.send("Fetch.failRequest", { requestId, errorReason });
    if (this.isMainFrame(frameId)) this.frames.handleRefusedNavigation(request.url);
  }

  /**
   * The main frame may load expected addresses and reload; embedded frames may not show local
   * files.
   */
  #mayLoadDocument({ request: { url }, frameId }: PausedRequest): boolean {
    if (!this.isMainFrame(frameId)) {
      if (!url.startsWith("file:")) return true;
      console.warn(">> Refused a local file in a frame.");
      return false;
    }
    return this.mayNavigate(url);
  }

  mayNavigate(url: string): boolean {
    const wanted = withoutHash(url);
    if (wanted === this.#expectedUrl || wanted === withoutHash(normalize(this.url))) return true;
    const event = createCancellableEvent({ url, isMainFrame: true, isSameDocument: false });
    this.emit("will-navigate", event, url);
    if (event.defaultPrevented) return false;
    this.#expectedUrl = wanted;
    return true;
  }

  /**
   * Answers a page that requests its channel. The browser reports the requesting frame and its
   * address, so other pages can't pretend to be one of the application.
   */
  async #greet(session: EngineSession, { requestId, frameId }: PausedRequest) {
    const { currentIndex, entries } = await session.send("Page.getNavigationHistory");
    const url = entries[currentIndex]?.url ?? "";
    if (!this.isMainFrame(frameId) || !isApplicationPage(url)) {
      console.warn(`>> Refused the page channel to ${describeStranger(url)}.`);
      return session.send("Fetch.fulfillRequest", { requestId, responseCode: 403 });
    }
    this.url = url;
    this.#dropLink();
    const { link, address } = await pageServer.admit({
      invoke: (channel, args) => this.#callsFor(channel).dispatchInvoke(this, channel, args),
      send: (channel, args) => this.#callsFor(channel).dispatchSend(this, channel, args),
      sendSync: (channel, args) => this.#callsFor(channel).dispatchSendSync(this, channel, args),
    });
    this.#link = link;
    const greeting: Greeting = { address, icon: this.#owner.icon };
    return session.send("Fetch.fulfillRequest", {
      requestId,
      responseCode: 200,
      responseHeaders: [{ name: "Access-Control-Allow-Origin", value: pageOrigin }],
      body: Buffer.from(JSON.stringify(greeting)).toString("base64"),
    });
  }

  #callsFor(channel: string) {
    return channel.startsWith(hostPrefix) ? hostCalls : ipcMain;
  }

  #dropLink() {
    if (this.#link) pageServer.dismiss(this.#link);
    this.#link = null;
  }

  #handleDestroyed() {
    if (this.isClosed) return;
    this.isClosed = true;
    this.#dropLink();
    allContents.delete(this.id);
    this.emit("destroyed", {});
    this.#owner.handleClosed();
    this.removeAllListeners();
  }
}

WebContents.prototype satisfies Calls<
  Pick<
    Electron.WebContents,
    | "close"
    | "copy"
    | "executeJavaScript"
    | "getType"
    | "getURL"
    | "inspectElement"
    | "loadURL"
    | "on"
    | "once"
    | "openDevTools"
    | "reload"
    | "selectAll"
    | "send"
    | "setWindowOpenHandler"
    | "setZoomFactor"
    | "toggleDevTools"
  >
>;

const describeStranger = (url: string): string =>
  URL.canParse(url)
    ? `a page of ${new URL(url).protocol}//${new URL(url).host}`
    : "an unknown page";

webRequest.onChange = () => {
  for (const contents of allContents.values())
    if (contents instanceof WebContents) contents.renewPatterns();
};

hostCalls.handle("host:find-paths", ({ sender }: InvokeEvent, key: number, count: number) =>
  sender.findPaths(key, count),
);
hostCalls.on("host:navigate", (event: MessageEvent, url: string) => {
  event.returnValue = event.sender.mayNavigate(url);
});
hostCalls.on("host:toggle-dev-tools", ({ sender }: MessageEvent) => sender.toggleDevTools());
hostCalls.on("host:context-menu", ({ sender }: MessageEvent, click: object) =>
  sender.emit("context-menu", createCancellableEvent({}), click),
);

export const webContents = {
  fromId: (id: number) => allContents.get(id),
  getAllWebContents: () => [...allContents.values()],
  getFocusedWebContents: () => null as WebContents | null,
} satisfies Calls<
  Pick<typeof Electron.webContents, "fromId" | "getAllWebContents" | "getFocusedWebContents">
>;

export const toFileUrl = (path: string): string => pathToFileURL(path).href;
