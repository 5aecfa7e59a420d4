/** The frames from other origins inside a window's page: embedded pages, and others like meetings. */
import { createCancellableEvent } from "./cancellable-event";
import { hostPrefix } from "./channel/messages";
import type { EngineSession } from "./engine/connection";
import { type FrameOwner, followFrames } from "./frames";
import { describeWindowRequest } from "./page-contents";
import type { WebContents } from "./web-contents";

/** An embedded page, as far as the page around it is concerned. */
export interface EmbeddedPage extends FrameOwner {
  readonly id: number;
  /** False while it shows a PDF. */
  readonly isSandboxed: boolean;
  setFrame(frameId: string): void;
}

/**
 * First address of an embedded page's frame, followed by the page's id. The main process answers it
 * with an empty page, so that the frame has a debugging session before it loads anything else.
 */
const EMPTY_PAGE = "http://127.0.0.1:9/tavrix/embedded/";

/** In an inactive window, no frame gets the focus. */
const FOCUS_TIME = 1000;

export class PageFrames {
  /** Embedded pages whose frame hasn't requested its first page yet. */
  readonly #expected = new Map<string, EmbeddedPage>();
  readonly #embedded = new Map<string, EmbeddedPage>();

  #hasFocus = false;
  #handleFocus: () => void = () => {};

  constructor(private readonly contents: WebContents) {}

  follow(page: EngineSession): void {
    const plainFrame = this.#describePlainFrame();
    followFrames(page, (frameId) => this.#embedded.get(frameId) ?? plainFrame);
  }

  /** Returns the address that the frame has to load first. */
  expect(page: EmbeddedPage): string {
    const address = `${EMPTY_PAGE}${page.id}`;
    this.#expected.set(address, page);
    return address;
  }

  forget(page: EmbeddedPage): void {
    for (const pages of [this.#expected, this.#embedded])
      for (const [key, candidate] of pages) if (candidate === page) pages.delete(key);
  }

  /** Returns whether the request is the first one of an embedded page's frame. */
  handleRequest(url: string, frameId: string): boolean {
    const page = this.#expected.get(url);
    if (!page) return false;
    this.#expected.delete(url);
    this.#embedded.set(frameId, page);
    page.setFrame(frameId);
    return true;
  }

  /** Links in PDFs lead the whole window to their address. They are meant for a new one. */
  handleRefusedNavigation(url: string): void {
    const reader = [...this.#embedded.values()].findLast(({ isSandboxed }) => !isSandboxed);
    reader?.handleWindowRequest(describeWindowRequest(url, "foreground-tab"));
  }

  /** Electron reports what happens in such a frame as if it happened in the page itself. */
  #describePlainFrame(): FrameOwner {
    const { contents } = this;
    return {
      isEmbeddedPage: false,
      prepareFrame: (frame) => contents.frameList.follow(frame),
      handleFrameRemoved: (frame) => contents.frameList.forget(frame),
      handleReport: (report) => {
        if (report[0] === "new-window")
          contents.requestWindow(describeWindowRequest(report[1], report[2]));
        else if (report[0] === "focus") this.setFocus(report[1]);
        else if (report[0] === "toggle-dev-tools") contents.toggleDevTools();
        else if (report[0] === "context-menu") {
          this.setMenuPlace(report[2], report[3]);
          contents.emit("context-menu", createCancellableEvent({}), report[1]);
        }
      },
      handleWindowRequest: (request) => {
        contents.requestWindow(request);
      },
    };
  }

  /** Tells the page where to open the next context menu, in coordinates of the screen. */
  setMenuPlace(screenX: number, screenY: number): void {
    const zoom = this.contents.getZoomFactor();
    this.contents.send(`${hostPrefix}menu-place`, screenX, screenY, zoom);
  }

  /** Called when one of the frames has got or lost the focus. */
  setFocus(hasFocus: boolean): void {
    this.#hasFocus = hasFocus;
    if (hasFocus) this.#handleFocus();
  }

  /** Resolves when a frame has the focus again that the page took for a menu. */
  async whenFocused(): Promise<void> {
    if (this.#hasFocus) return;
    await new Promise<void>((resolve) => {
      this.#handleFocus = resolve;
      setTimeout(resolve, FOCUS_TIME);
    });
  }
}
