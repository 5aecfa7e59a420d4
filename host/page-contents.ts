/** What the pages of windows and embedded pages have in common. */
import { EventEmitter } from "node:events";
import type * as Electron from "electron";
import { closeDevTools, hasDevTools, openDevTools } from "./dev-tools";
import type { EngineSession } from "./engine/connection";
import { engine } from "./engine/engine";
import type { Commands } from "./engine/protocol";
import { FrameList } from "./guests/frame-list";

/** Decides about the new windows that a page requests. */
export type WindowOpenHandler = Parameters<Electron.WebContents["setWindowOpenHandler"]>[0];

export interface WindowRequest {
  url: string;
  frameName: string;
  features: string;
  disposition: "new-window" | "foreground-tab" | "background-tab";
}

export const describeWindowRequest = (
  url: string,
  disposition: WindowRequest["disposition"],
): WindowRequest => ({ url, frameName: "", features: "", disposition });

export const withoutHash = (url: string): string => url.split("#", 1)[0] ?? "";

const editCommands = {
  undo: "Undo",
  redo: "Redo",
  cut: "Cut",
  copy: "Copy",
  paste: "Paste",
  pasteAndMatchStyle: "PasteAndMatchStyle",
  delete: "Delete",
  selectAll: "SelectAll",
} as const;

let lastId = 0;

export const allContents = new Map<number, PageContents>();

export abstract class PageContents extends EventEmitter {
  readonly id = ++lastId;
  /** The frames from other sites that the page holds. */
  readonly frameList = new FrameList();
  #windowOpenHandler: WindowOpenHandler | null = null;
  protected url = "";
  protected title = "";
  protected isClosed = false;
  protected hasCrashed = false;

  constructor() {
    super();
    allContents.set(this.id, this);
  }

  /** Identifies the page or frame in the debugging protocol. */
  abstract get targetId(): string;
  /** Resolves when the page exists. */
  abstract get page(): Promise<EngineSession>;
  /** Receives keys and edit commands, and passes them on to the focused frame. */
  protected abstract get inputSession(): Promise<EngineSession>;

  getURL = (): string => this.url;
  getTitle = (): string => this.title;
  isDestroyed = (): boolean => this.isClosed;
  isCrashed = (): boolean => this.hasCrashed;

  /** Resolves when the next load has finished. */
  protected whenLoaded(url: string): Promise<void> {
    return new Promise<void>((resolve, reject) => {
      const settle = (act: () => void) => {
        this.off("did-finish-load", finish);
        this.off("did-fail-load", fail);
        this.off("destroyed", gone);
        act();
      };
      const finish = () => settle(resolve);
      const gone = () =>
        settle(() => reject(new Error(`The page was closed while loading ${url}`)));
      const fail = (_: object, code: number, text: string) =>
        settle(() => reject(new Error(`${text} (${code}) loading '${url}'`)));
      this.on("did-finish-load", finish);
      this.on("did-fail-load", fail);
      this.on("destroyed", gone);
    });
  }

  async executeJavaScript(code: string, userGesture = false): Promise<unknown> {
    const page = await this.page;
    const { result, exceptionDetails } = await page.send("Runtime.evaluate", {
      expression: code,
      awaitPromise: true,
      returnByValue: true,
      userGesture,
    });
    if (!exceptionDetails) return result.value;
    const { exception, text } = exceptionDetails;
    throw new Error(exception?.description ?? String(exception?.value ?? text));
  }

  setWindowOpenHandler(handler: WindowOpenHandler): void {
    this.#windowOpenHandler = handler;
  }

  /** Asks the application about a new window; without a handler it is allowed. */
  requestWindow(request: WindowRequest): ReturnType<WindowOpenHandler> {
    const referrer = { url: "", policy: "default" as const };
    return this.#windowOpenHandler?.({ ...request, referrer }) ?? { action: "allow" };
  }

  undo = () => this.#edit("undo");
  redo = () => this.#edit("redo");
  cut = () => this.#edit("cut");
  copy = () => this.#edit("copy");
  paste = () => this.#edit("paste");
  pasteAndMatchStyle = () => this.#edit("pasteAndMatchStyle");
  delete = () => this.#edit("delete");
  selectAll = () => this.#edit("selectAll");

  #edit(command: keyof typeof editCommands): void {
    const commands = [editCommands[command]];
    this.inputSession
      .then((session) =>
        Promise.all([
          session.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands }),
          session.send("Input.dispatchKeyEvent", { type: "keyUp" }),
        ]),
      )
      .catch((error) => this.reportFailure(error));
  }

  /** The tools always open in a separate window. */
  openDevTools(_options?: Electron.OpenDevToolsOptions): void {
    this.page.then(() => openDevTools(this.targetId)).catch((error) => this.reportFailure(error));
  }

  closeDevTools(): void {
    closeDevTools(this.targetId).catch((error) => this.reportFailure(error));
  }

  isDevToolsOpened = (): boolean => hasDevTools(this.targetId);

  toggleDevTools(): void {
    if (this.isDevToolsOpened()) this.closeDevTools();
    else this.openDevTools();
  }

  /** The debugging protocol can't select an element in the developer tools. */
  inspectElement(_x: number, _y: number): void {
    this.openDevTools();
  }

  protected run<Name extends keyof Commands>(
    method: Name,
    params?: Commands[Name]["params"],
  ): void {
    this.page.then((page) => page.send(method, params)).catch((error) => this.reportFailure(error));
  }

  protected reportFailure(error: unknown): void {
    // Commands to a closed page fail as expected.
    if (this.isClosed || this.hasCrashed || !engine.isRunning) return;
    if (/session with given id|Target closed|Invalid InterceptionId/i.test(String(error))) return;
    console.error(`Page ${this.id}:`, error);
  }
}
