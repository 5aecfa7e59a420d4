/*
 * Runs ScreenCaptureService against a fake Electron with one display and overlays that are mere
 * event emitters. The tests drive it through events and calls, and check that a crash or a capture
 * error ends a screenshot with null.
 */
import { EventEmitter } from "node:events";
import { beforeEach, expect, test, vi } from "vitest";
import { mainLang } from "@/main/language";

/**
 * vi.mock is moved above the imports, so the values that its factory uses have to be hoisted too.
 */
const { displays, overlays, showMessageBox } = vi.hoisted(() => ({
  displays: [{ id: 7, bounds: {}, size: { width: 8, height: 6 }, scaleFactor: 1 }],
  overlays: [] as FakeOverlay[],
  showMessageBox: vi.fn(),
}));

class FakeOverlay extends EventEmitter {
  readonly webContents = Object.assign(new EventEmitter(), {
    executeJavaScript: vi.fn(async (): Promise<unknown> => undefined),
  });
  /**
   * Overlays are listed in the order in which they load, so the tests can reach them by index.
   */
  loadURL = async (): Promise<void> => void overlays.push(this);
  destroy = (): void => void this.emit("closed");
  show = vi.fn();
  hide = vi.fn();
  setBounds = vi.fn();
  setKiosk = vi.fn();
  setAlwaysOnTop = vi.fn();
  moveTop = vi.fn();
}

vi.mock("electron", () => ({
  app: { getAppPath: () => "/opt/tavrix/app" },
  BrowserWindow: FakeOverlay,
  desktopCapturer: { getSources: async () => [] },
  dialog: { showMessageBox },
  screen: {
    on: vi.fn(),
    getAllDisplays: () => displays,
    getCursorScreenPoint: vi.fn(),
    getDisplayNearestPoint: () => displays[0],
  },
}));

/**
 * Imported only here, because the mock of Electron needs the FakeOverlay class, which doesn't
 * exist yet while static imports are loaded.
 */
const { ScreenCaptureService } = await import("./capture-service");

beforeEach(() => {
  // Empties the array in place, because the fake overlays keep adding to this same one.
  overlays.length = 0;
  vi.spyOn(console, "log").mockReturnValue();
  vi.spyOn(console, "error").mockReturnValue();
});

test("if an overlay crashes, the screenshot ends and the next one uses a new overlay", async () => {
  const service = new ScreenCaptureService();
  const first = service.takeScreenshot();
  // The crash has to come after the overlay is shown, when the screenshot is waiting for the user.
  await vi.waitFor(() => expect(overlays[0]?.show).toHaveBeenCalled());
  overlays[0]?.webContents.emit("render-process-gone");
  expect(await first).toBeNull();

  const second = service.takeScreenshot();
  // Index 1 proves that a second overlay was loaded and the crashed one wasn't used again.
  await vi.waitFor(() => expect(overlays[1]?.show).toHaveBeenCalled());
  service.finish({ width: 1, height: 1, type: "image/png", clipboard: true });
  expect(await second).toMatchObject({ clipboard: true });
});

test("an error while capturing the screen is shown in the user's language", async () => {
  const service = new ScreenCaptureService();
  // Creates the overlay in advance, so that its script can be made to fail before the screenshot
  // starts.
  await service.showWindows();
  overlays[0]?.webContents.executeJavaScript.mockRejectedValue(new Error("no source"));
  mainLang.change("xx", { "common.cannotCaptureScreen": "geht nicht" });
  expect(await service.takeScreenshot()).toBeNull();
  expect(showMessageBox).toHaveBeenCalledWith({ type: "warning", message: "geht nicht" });
});
