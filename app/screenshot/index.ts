/**
 * The screenshot overlay: shows a picture of its display and lets the user select a part of it. The
 * main process calls `updateScreenshot` and `stopSelectArea`; the page sends the result on
 * "sendScreenshot".
 */
import type { ScreenshotImage } from "@/constants/channel-data";
import type { ScreenshotAPI } from "@/context-bridge/screenshot";
import { delay } from "@/utils/delay";
import { pictureSizeOf } from "@/utils/picture-size";
import "@/style/tokens.css";
import "./index.css";
import { chooseSource, pickSourceForCurrentScreen } from "./screen-picture";
import {
  type Action,
  calculatePosition,
  changeSelection,
  cutArea,
  isToolbarAtTop,
  type Point,
  type Selection,
  type Size,
} from "./selection";

declare const screenshotAPI: ScreenshotAPI;

/** Maximum time to wait for the picture to be painted before the overlay is shown. */
const PAINT_TIME = 500;

const query = new URLSearchParams(location.search);
const _currentDisplayID = query.get("id") ?? "";
const DEBUG = query.get("DEBUG") === "1";

const _langs = {
  "zh-cn": { confirm: "确认", cancel: "取消", windowTitle: "Tavrix截图" },
  "zh-tw": { confirm: "確認", cancel: "取消", windowTitle: "Tavrix截圖" },
  en: { confirm: "Confirm", cancel: "Cancel", windowTitle: "Tavrix Screenshot" },
} as const;
type LangName = keyof typeof _langs;

/**
 * A first call with this same language returns early in `changeLanguage` and leaves the titles as
 * the page has them.
 */
let _lang: LangName = "zh-cn";
let _startPos: Point = { left: 0, top: 0 };
let _currentPos: Point = _startPos;
/**
 * Null between drags. While it is null, mouse movements change nothing.
 */
let _currentAction: Action | null = null;
let _selectArea: Selection | null = null;
/**
 * The selection when the button was pressed. Each movement is calculated from it and not from the
 * previous result, so clipped steps don't add up.
 */
let _startSelectArea: Selection | null = null;

const find = <Element extends HTMLElement>(id: string): Element => {
  const element = document.getElementById(id);
  // Thrown while the module loads, so a page without one of these elements fails at once and not
  // during a drag.
  if (!element) throw new Error(`The page has no element "${id}".`);
  return element as Element;
};
const screenBg = find<HTMLImageElement>("screenBg");
const screenFront = find<HTMLImageElement>("screenFront");
const selectionBox = find("selectionBox");
const toolbar = find("toolbar");
const confirmBtn = find("confirmBtn");
const cancelBtn = find("cancelBtn");

const note = (...facts: readonly unknown[]): void => {
  if (DEBUG) console.log(">> SCREENSHOT:", ...facts);
};

const getScreenSize = (): Size => ({ width: innerWidth, height: innerHeight });

const getLang = (name: keyof (typeof _langs)[LangName], fallback?: string): string =>
  _langs[_lang][name] ?? fallback ?? _langs["zh-cn"][name];

function changeLanguage(name: string): void {
  // Only own keys count, so a name such as "toString" isn't taken for a language. Unknown
  // languages keep the present one.
  if (name === _lang || !Object.hasOwn(_langs, name)) return;
  _lang = name as LangName;
  confirmBtn.title = getLang("confirm");
  cancelBtn.title = getLang("cancel");
  document.title = getLang("windowTitle");
}

/** Fetches the display's picture when the main process didn't pass one. */
async function takeScreenshot(): Promise<Blob> {
  const displays = await screenshotAPI.getDisplays();
  // If the display isn't in the list, the page's own screen values stand in for it.
  const display = displays.find(({ id }) => id === _currentDisplayID) ?? {
    width: screen.width,
    height: screen.height,
    scaleFactor: devicePixelRatio,
  };
  const sources = await screenshotAPI.getScreens(pictureSizeOf(display));
  // The fallback is passed as a function, because it is needed only if several pictures came and
  // none names this display.
  const source = chooseSource(sources, _currentDisplayID, () =>
    pickSourceForCurrentScreen(sources, displays, _currentDisplayID, display, note),
  );
  note("took the picture of display", _currentDisplayID, source.width, source.height);
  return new Blob([new Uint8Array(source.png)], { type: "image/png" });
}

/**
 * Resolves after the next paint. Hidden windows are painted too, and show that frame first when
 * they appear.
 */
function whenPainted(): Promise<unknown> {
  if (document.visibilityState === "hidden") return Promise.resolve();
  const painted = new Promise<void>((resolve) => {
    // The first entry is enough. The observer is disconnected so that later pictures don't reach
    // it.
    new PerformanceObserver((_, observer) => {
      observer.disconnect();
      resolve();
    }).observe({ type: "element" });
  });
  // The time limit ends the wait if no entry arrives, so the overlay can't hang here.
  return Promise.race([painted, delay(PAINT_TIME)]);
}

async function showPicture(address: string): Promise<void> {
  // Remembered before the images get their new address, and released only after the new picture is
  // painted, since it is on display until then.
  const old = screenFront.src;
  // Observing starts before the address changes, so that a quick paint isn't missed.
  const painted = whenPainted();
  for (const image of [screenBg, screenFront]) image.src = address;
  await screenFront.decode(); // and with it the other one, which is the same
  await painted;
  // Only object URLs hold memory until they are revoked; an address passed in by the main process
  // may be of another kind.
  if (old.startsWith("blob:")) URL.revokeObjectURL(old);
}

/** Resolves when the new picture is painted, so that the previous screenshot never shows. */
async function updateScreenshot(image: string | null, language: string): Promise<void> {
  changeLanguage(language);
  await showPicture(image ?? URL.createObjectURL(await takeScreenshot()));
  // The listeners come last, so nobody can select an area on the previous picture.
  startSelectArea();
}

/**
 * Recalculates the selection from the drag and draws it. The result goes back into `_selectArea`,
 * which serves as the present size for the next movement.
 */
function updateUI(point?: Point): void {
  if (point) _currentPos = point;
  if (!_currentAction) return;
  const screenSize = getScreenSize();
  // Has to be read before `_selectArea` is assigned below.
  const isNew = _selectArea === null;
  const before = _startSelectArea ?? { left: 0, top: 0, width: 0, height: 0 };
  const present = _selectArea ?? before;
  const area = changeSelection(_currentAction, _startPos, _currentPos, before, screenSize, present);
  _selectArea = area;
  const { left, top, width, height, right, bottom } = area;
  Object.assign(selectionBox.style, {
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
  });
  selectionBox.style.setProperty("--top-edge", `${top}px`);
  // Measured from the left edge of the screen, unlike `right`: with left 100 and width 200 on a
  // screen 1000 wide, this is 300px while `right` is 700.
  selectionBox.style.setProperty("--right-edge", `${left + width}px`);
  // `inset` expects the distance from each edge of the image, which is why a selection also
  // carries `right` and `bottom`.
  screenFront.style.clipPath = `inset(${top}px ${right}px ${bottom}px ${left}px)`;
  if (isNew) document.body.classList.replace("no-select", "has-select");
  document.body.classList.toggle("show-toolbar-at-top", isToolbarAtTop(area, screenSize));
}

const pointOf = ({ clientX, clientY }: MouseEvent): Point => ({ left: clientX, top: clientY });

function handleMouseDown(event: MouseEvent): void {
  screenshotAPI.moveToTop();
  // A second button pressed during a drag must not restart it, and only the main button starts
  // one.
  if (_currentAction || event.button !== 0) return;
  // Otherwise a click on a button of the toolbar would begin a drag and change the selection
  // before it is confirmed.
  if (event.target instanceof Node && toolbar.contains(event.target)) return;
  event.preventDefault();
  _startPos = pointOf(event);
  const zone = _selectArea && calculatePosition(_startPos, _selectArea);
  // Without a selection, or with the pointer outside it, the zone is null and a new selection is
  // drawn.
  _currentAction = zone === "center" ? "move" : (zone ?? "select");
  _startSelectArea = _selectArea;
}

function handleMouseMove(event: MouseEvent): void {
  if (_currentAction) updateUI(pointOf(event));
}

function handleMouseUp(event: MouseEvent): void {
  if (!_currentAction) return;
  // Applies the final position even if the mouse never moved. A plain click outside the selection
  // thus leaves one of size zero.
  updateUI(pointOf(event));
  _currentAction = null;
}

function handleKeyDown({ key }: KeyboardEvent): void {
  // Escape works at any time, Enter only once something has been selected.
  if (key === "Escape") handleCancelBtnClick();
  else if (key === "Enter" && _selectArea) handleConfirmBtnClick();
}

/**
 * Copies the selected area to the clipboard, in the picture's own resolution. Does nothing for an
 * empty selection.
 */
async function cutScreenshot(selection: Selection): Promise<ScreenshotImage | undefined> {
  const { naturalWidth, naturalHeight } = screenFront;
  const picture = { width: naturalWidth, height: naturalHeight };
  const { left, top, width, height } = cutArea(selection, getScreenSize(), picture);
  // The caller then sends undefined, just as it does after a cancel.
  if (width === 0 || height === 0) return undefined;
  const canvas = new OffscreenCanvas(width, height);
  // Source and target have the same size, so the pixels are copied without scaling. This runs
  // before the first await, while the picture is certain to be the one that was selected from.
  canvas.getContext("2d")?.drawImage(screenFront, left, top, width, height, 0, 0, width, height);
  const file = await canvas.convertToBlob({ type: "image/png" });
  await screenshotAPI.copyImage(new Uint8Array(await file.arrayBuffer()));
  return { width, height, type: "image/png", clipboard: true };
}

async function handleConfirmBtnClick(): Promise<void> {
  const selection = _selectArea;
  // Started first, because `stopSelectArea` clears the selection. A second Enter then has no
  // effect.
  const cut = selection ? cutScreenshot(selection) : undefined;
  stopSelectArea();
  try {
    screenshotAPI.sendScreenshot(await cut);
  } catch (error) {
    console.error(">> SCREENSHOT: the selection could not be copied", error);
    // An answer goes out after a failure too; without an argument it equals a cancel.
    screenshotAPI.sendScreenshot();
  }
}

function handleCancelBtnClick(): void {
  stopSelectArea();
  screenshotAPI.sendScreenshot();
}

/**
 * Adding and removing share this list, because a listener is removed only if the very same
 * function is passed.
 */
const listeners = [
  [document, "mousedown", handleMouseDown],
  [document, "mousemove", handleMouseMove],
  [document, "mouseup", handleMouseUp],
  [document, "keydown", handleKeyDown],
  [confirmBtn, "click", handleConfirmBtnClick],
  [cancelBtn, "click", handleCancelBtnClick],
] as const;

/**
 * `addEventListener` ignores listeners that are already registered, so this can be called
 * repeatedly.
 */
function startSelectArea(): void {
  for (const [target, name, listener] of listeners) {
    target.addEventListener(name, listener as EventListener);
  }
}

/**
 * Brings the overlay back to the state without a selection but sends nothing. The picture stays
 * until the next update replaces it.
 */
function stopSelectArea(): void {
  for (const [target, name, listener] of listeners) {
    target.removeEventListener(name, listener as EventListener);
  }
  document.body.classList.replace("has-select", "no-select");
  screenFront.style.clipPath = "";
  _currentAction = null;
  _selectArea = null;
  _startSelectArea = null;
}

// Declarations of a module aren't global, so the main process could not call them by name without
// this.
Object.assign(globalThis, { updateScreenshot, stopSelectArea });
