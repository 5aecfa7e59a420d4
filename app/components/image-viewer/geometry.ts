/** Calculates scale, rotation and position of a picture in the image viewer. */

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Point {
  readonly left: number;
  readonly top: number;
}

export interface View {
  /** Position of the unscaled picture; null centres it. */
  readonly position: Point | null;
  readonly scale: number;
  /** In degrees, a multiple of 90. Negative values are counter-clockwise. */
  readonly rotate: number;
}

export interface ScaleLimits {
  readonly minScale: number;
  readonly maxScale: number;
}

export const START: View = { position: null, scale: 1, rotate: 0 };

const BUTTON_FACTOR = 1.5;
const SNAP = 0.15;
/** Larger than floating-point errors. */
const ROUNDING = 1e-6;

export const limitScale = (scale: number, { minScale, maxScale }: ScaleLimits): number =>
  Math.min(maxScale, Math.max(minScale, scale));

/** Rounds scales near 1 to exactly 1, where a picture is sharpest. */
export function shownScale(scale: number, limits: ScaleLimits): number {
  const limited = limitScale(scale, limits);
  return Math.abs(limited - 1) < SNAP - ROUNDING ? 1 : limited;
}

export const percentOf = (scale: number): number => Math.floor(scale * 100 + ROUNDING);

export const zoomedIn = (scale: number, limits: ScaleLimits): number =>
  Math.min(limits.maxScale, scale * BUTTON_FACTOR);

export const zoomedOut = (scale: number, limits: ScaleLimits): number =>
  Math.max(limits.minScale, scale / BUTTON_FACTOR);

/** Only upright pictures can be zoomed and dragged. */
export const isUpright = ({ rotate }: Pick<View, "rotate">): boolean => rotate % 360 === 0;

function limitAxis(at: number, length: number, room: number, scale: number): number {
  const shownLength = length * scale;
  if (shownLength <= room) return (room - length) / 2;
  const most = (length * (scale - 1)) / 2;
  return Math.min(most, Math.max(room - shownLength + most, at));
}

/**
 * Prevents gaps next to a picture that is larger than the viewer. Returns null for smaller
 * pictures.
 */
export function limitPosition(
  { left, top }: Point,
  picture: Size,
  viewer: Size,
  scale: number,
): Point | null {
  if (picture.width * scale <= viewer.width && picture.height * scale <= viewer.height) return null;
  return {
    left: limitAxis(left, picture.width, viewer.width, scale),
    top: limitAxis(top, picture.height, viewer.height, scale),
  };
}

/** Rotates the picture by 90° counter-clockwise, and scales it to fit. */
export function turned(rotate: number, picture: Size | null, viewer: Size | null): View {
  const view = { ...START, rotate: rotate - 90 };
  if (view.rotate % 180 === 0 || !picture || !viewer) return view;
  if (viewer.height < picture.width) return { ...view, scale: viewer.height / picture.width };
  if (viewer.width < picture.height) return { ...view, scale: viewer.width / picture.height };
  return view;
}

export interface WheelTurn {
  readonly ctrlKey: boolean;
  readonly deltaY: number;
  /** 120 per notch; positive when scrolling up. */
  readonly wheelDelta: number;
}

/**
 * Returns the change of scale for a wheel event. Browsers report a pinch as a wheel event with
 * Control.
 */
export const wheelStep = (
  { ctrlKey, deltaY, wheelDelta }: WheelTurn,
  scale: number,
  speed: { readonly wheelSpeed: number; readonly touchpadSpeed: number },
): number =>
  ctrlKey
    ? speed.touchpadSpeed * (-deltaY / 80) * (scale / 2)
    : speed.wheelSpeed * (wheelDelta / 500);
