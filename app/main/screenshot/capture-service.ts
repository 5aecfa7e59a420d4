/**
 * Takes screenshots: covers every display with an overlay that shows the display's picture, and
 * lets the user select a part of it. On Windows an external program does this.
 */
import {
  type BrowserWindow,
  type Display,
  desktopCapturer,
  dialog,
  type Size,
  screen,
  type WebContents,
} from "electron";
import type { ScreenPicture, ScreenshotImage } from "@/constants/channel-data";
import { toImageData } from "@/main/channels/images";
import { mainLang } from "@/main/language";
import { isMac, isWindows } from "@/main/platform";
import { pictureSizeOf } from "@/utils/picture-size";
import { CaptureFiles } from "./capture-files";
import { runCaptureProgram, startCaptureProgram } from "./capture-program";
import { callOverlay, createOverlay, hideOverlay, showOverlay } from "./overlay-window";

type Resolver = (image: ScreenshotImage | null) => void;

async function readScreens(thumbnailSize: Size): Promise<ScreenPicture[]> {
  const sources = await desktopCapturer.getSources({ types: ["screen"], thumbnailSize });
  return sources.map(({ display_id, thumbnail }) => ({
    displayId: display_id,
    ...toImageData(thumbnail),
  }));
}

const rank = (display: Display, nearest: Display): number => Number(display.id === nearest.id);

export class ScreenCaptureService {
  /** Overlays by display id. They are created once and hidden between screenshots. */
  readonly captureWindows = new Map<number, BrowserWindow>();
  readonly #files = new CaptureFiles();
  /** Resolves the pending screenshot request. */
  #resolver: Resolver | null = null;
  /** Overlays whose pages are still loading. */
  readonly #coming = new Map<number, Promise<BrowserWindow>>();
  #hasMacToolFailed = false;
  #areDisplaysWatched = false;
  /** The displays at the time of the latest `showWindows`. */
  displays: readonly Display[] = [];
  /** Pictures of all displays by requested size, shared between the overlays. */
  readonly #screens = new Map<string, Promise<ScreenPicture[]>>();

  /** Returns the overlay that shows this page. */
  findOverlay(page: WebContents): BrowserWindow | null {
    for (const overlay of this.captureWindows.values()) {
      if (overlay.webContents === page) return overlay;
    }
    return null;
  }

  /** Resolves with null when the user cancels. */
  async takeScreenshot(
    mode?: "native",
  ): Promise<ScreenshotImage | Pick<ScreenshotImage, "clipboard"> | null> {
    if (isWindows && mode !== "native") {
      try {
        this.startCaptureProgram();
        return (await runCaptureProgram()) ? { clipboard: true } : null;
      } catch (error) {
        console.error(">> SCREENSHOT: the capture program does not start", error);
      }
    }
    // Only one screenshot at a time.
    if (this.#resolver) return null;
    return new Promise((resolve) => {
      this.showWindows(true, resolve).catch((error) => {
        console.error(">> SCREENSHOT: error", error);
        this.finish(null);
        const text = mainLang.string("common.cannotCaptureScreen", "The screen can't be read.");
        void dialog.showMessageBox({ type: "warning", message: text });
      });
    });
  }

  /** Ends the pending request and hides the overlays of all displays. */
  finish(image: ScreenshotImage | null): void {
    const resolver = this.#resolver;
    if (!resolver) return;
    this.#resolver = null;
    this.hideWindows();
    resolver(image);
  }

  /**
   * Creates missing overlays, closes those of removed displays and returns the number of displays.
   */
  async showWindows(show = false, resolver: Resolver | null = null): Promise<number> {
    if (resolver) this.#resolver = resolver;
    this.#watchDisplays();
    const displays = screen.getAllDisplays();
    this.displays = displays;
    const nearest = screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
    if (show && !isMac) this.#readAhead(displays);
    for (const [id, overlay] of this.captureWindows) {
      if (displays.some((display) => display.id === id)) continue;
      this.#close(id, overlay);
      console.log(`>> SCREENSHOT: Closed unused window ${overlay.id}`);
    }
    const prepared = await Promise.allSettled(
      displays.map(async (display, index) => {
        const overlay = await this.ensureCaptureWindow(display);
        if (show) await this.#givePicture(overlay, display, index);
        return { overlay, display };
      }),
    );
    this.#screens.clear();
    const ready = prepared.flatMap((result) => (result.status === "fulfilled" ? result.value : []));
    const failures = prepared.flatMap((result) => (result.status === "rejected" ? result : []));
    for (const { reason } of failures) console.error(">> SCREENSHOT: a display is skipped", reason);
    if (failures.length > 0 && ready.length === 0) throw failures[0]?.reason;
    // The request was cancelled in the meantime, for example by unplugging a display.
    if (!show || this.#resolver !== resolver) return displays.length;
    // The display under the pointer is shown last, because the last overlay gets the focus.
    ready.sort((one, other) => rank(one.display, nearest) - rank(other.display, nearest));
    for (const { overlay, display } of ready) showOverlay(overlay, display);
    return displays.length;
  }

  /** Hides or closes all overlays and cancels a pending request. */
  hideWindows(close = false): void {
    const resolver = this.#resolver;
    this.#resolver = null;
    for (const [id, overlay] of this.captureWindows) {
      if (close) {
        console.log(`>> SCREENSHOT: Close window ${overlay.id}`);
        this.#close(id, overlay);
      } else hideOverlay(overlay);
    }
    if (close && this.#areDisplaysWatched) {
      this.#areDisplaysWatched = false;
      screen.off("display-added", this.#handleDisplays);
      screen.off("display-removed", this.#handleDisplays);
    }
    this.#files.clear();
    resolver?.(null);
  }

  /** Creates the overlays in advance. */
  async prepareCaptureWindows(): Promise<number> {
    this.#files.prepare();
    return this.showWindows();
  }

  startCaptureProgram(): void {
    if (isWindows) startCaptureProgram();
  }

  #watchDisplays(): void {
    if (this.#areDisplaysWatched) return;
    this.#areDisplaysWatched = true;
    screen.on("display-added", this.#handleDisplays);
    screen.on("display-removed", this.#handleDisplays);
  }

  readonly #handleDisplays = (): void => {
    // The overlays show pictures of the previous arrangement.
    this.finish(null);
    this.showWindows().catch((error) => console.error(">> SCREENSHOT: error", error));
  };

  /** Starts capturing before the overlays request their pictures. */
  #readAhead(displays: readonly Display[]): void {
    for (const { size, scaleFactor } of displays) {
      // Failures are reported to the overlay that requests the picture.
      this.#readScreens(pictureSizeOf({ ...size, scaleFactor })).catch(() => undefined);
    }
  }

  /** Captures all displays once per requested size. */
  #readScreens(size: Size): Promise<ScreenPicture[]> {
    const key = `${size.width}x${size.height}`;
    const present = this.#screens.get(key) ?? readScreens(size);
    this.#screens.set(key, present);
    return present;
  }

  /**
   * Returns the picture of the page's own display, or all pictures when the system doesn't identify
   * them.
   */
  async getScreens(page: WebContents, size: Size): Promise<ScreenPicture[]> {
    const pictures = await this.#readScreens(size);
    const [id] = [...this.captureWindows].find(([, { webContents }]) => webContents === page) ?? [];
    const own = pictures.filter(({ displayId }) => displayId === String(id));
    return own.length > 0 ? own : pictures;
  }

  async ensureCaptureWindow(display: Display): Promise<BrowserWindow> {
    const present = this.captureWindows.get(display.id);
    if (present) return present;
    const coming = this.#coming.get(display.id) ?? this.#createWindow(display);
    this.#coming.set(display.id, coming);
    try {
      return await coming;
    } finally {
      this.#coming.delete(display.id);
    }
  }

  async #createWindow(display: Display): Promise<BrowserWindow> {
    const overlay = await createOverlay(display);
    this.captureWindows.set(display.id, overlay);
    const forget = () => {
      if (this.captureWindows.get(display.id) !== overlay) return;
      this.captureWindows.delete(display.id);
      // The closed overlay may have been the only one that the user could answer on.
      this.finish(null);
    };
    overlay.once("closed", forget);
    overlay.webContents.on("render-process-gone", () => {
      forget();
      overlay.destroy();
    });
    return overlay;
  }

  #close(id: number, overlay: BrowserWindow): void {
    this.captureWindows.delete(id);
    overlay.setClosable(true);
    overlay.destroy();
  }

  async #givePicture(overlay: BrowserWindow, display: Display, index: number): Promise<void> {
    const picture = isMac ? await this.#captureOnMac(overlay, display, index) : null;
    await callOverlay(overlay, "updateScreenshot", picture, mainLang.name ?? "");
  }

  /** Returns null when the overlay has to fetch the picture itself. */
  async #captureOnMac(
    overlay: BrowserWindow,
    display: Display,
    index: number,
  ): Promise<string | null> {
    if (this.#hasMacToolFailed) return null;
    try {
      return await this.#files.capture(display, index);
    } catch (error) {
      this.#hasMacToolFailed = true;
      console.error(">> SCREENSHOT: the capture tool has failed", error);
      void dialog.showMessageBox(overlay, { type: "warning", message: String(error) });
      return null;
    }
  }
}
