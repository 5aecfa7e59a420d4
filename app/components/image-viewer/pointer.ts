import { type MouseEvent as ReactMouseEvent, type RefObject, useRef } from "react";
import { usePageEvent } from "@/components/hooks/use-page-event";
import { useTimer } from "@/components/hooks/use-timer";
import { getPageZoom } from "@/utils/page-zoom";
import type { Point } from "./geometry";

const DOUBLE_CLICK_TIME = 300;
/** Longer than a double click, of which the first click must not have an effect. */
const CLICK_DELAY = 350;

interface PointerOptions {
  readonly viewer: RefObject<HTMLElement | null>;
  /** Corrects the position of a dragged picture. Returns null if it can't be dragged. */
  limitDrag(position: Point, target: EventTarget | null): Point | null;
  onMove(position: Point): void;
  onClick(): void;
  onDoubleClick(): void;
}

/** Returns the pointer's position in unzoomed pixels. */
function pointerAt({ pageX, pageY }: MouseEvent | ReactMouseEvent): Point {
  const zoom = getPageZoom();
  return { left: pageX / zoom, top: pageY / zoom };
}

function isOnControl({ target }: Event): boolean {
  return target instanceof Element && target.closest("a, button") !== null;
}

/** Menus, dialogs and toasts above the viewer handle their own clicks. */
function isInOtherLayer({ target }: Event, viewer: HTMLElement | null): boolean {
  const layer = target instanceof Element ? target.closest(".display-layer") : null;
  return layer !== null && !layer.contains(viewer);
}

/**
 * Lets the user drag the picture, and handles clicks anywhere in the window.
 *
 * @returns the picture's handler for "mousedown"
 */
export function usePicturePointer({
  viewer,
  limitDrag,
  onMove,
  onClick,
  onDoubleClick,
}: PointerOptions): (event: ReactMouseEvent<HTMLElement>) => void {
  const press = useRef({
    isDown: false,
    isDrag: false,
    /** Distance from the picture's corner to the pointer. */
    left: 0,
    top: 0,
    lastRelease: Number.NEGATIVE_INFINITY,
  });
  const clicking = useTimer();

  const findPosition = (event: MouseEvent): Point | null => {
    const { left, top } = pointerAt(event);
    const position = { left: left - press.current.left, top: top - press.current.top };
    return limitDrag(position, event.target);
  };
  usePageEvent("mousemove", (event) => {
    const position = press.current.isDown ? findPosition(event) : null;
    if (!position) return;
    press.current.isDrag = true;
    onMove(position);
  });
  usePageEvent("mouseup", (event) => {
    if (event.button !== 0) return;
    const { isDrag, lastRelease } = press.current;
    Object.assign(press.current, { isDown: false, isDrag: false });
    if (isOnControl(event) || isInOtherLayer(event, viewer.current)) return;
    const position = isDrag ? findPosition(event) : null;
    if (position) onMove(position);
    else if (event.timeStamp - lastRelease < DOUBLE_CLICK_TIME) {
      clicking.stop();
      onDoubleClick();
    } else clicking.start(onClick, CLICK_DELAY);
    press.current.lastRelease = event.timeStamp;
  });

  return (event) => {
    if (event.button !== 0) return;
    const { offsetLeft, offsetTop } = event.currentTarget;
    const { left, top } = pointerAt(event);
    Object.assign(press.current, {
      isDown: true,
      isDrag: false,
      left: left - offsetLeft,
      top: top - offsetTop,
    });
  };
}
