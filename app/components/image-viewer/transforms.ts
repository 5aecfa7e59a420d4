import { useState } from "react";
import { flushSync } from "react-dom";
import { useTimer } from "@/components/hooks/use-timer";
import {
  isUpright,
  limitPosition,
  type Point,
  type ScaleLimits,
  type Size,
  START,
  shownScale,
  turned,
  type View,
} from "./geometry";

/** Duration of the scale animation. */
const SETTLE_TIME = 200;
const TURN_BACK_DELAY = 100;

/** Sizes of the unscaled picture and of the viewer. */
export interface MeasuredSizes {
  readonly picture: Size;
  readonly viewer: Size;
}

export interface Transforms {
  readonly view: View;
  /** The scale within its limits. */
  readonly scale: number;
  changeScale(change: (scale: number) => number): void;
  moveTo(position: Point): void;
  turn(): void;
  reset(): void;
}

/** Changes the page with CSS transitions disabled. */
function withoutTransitions(change: () => void): void {
  const { classList } = document.body;
  if (classList.contains("no-animation")) {
    change();
    return;
  }
  classList.add("no-animation");
  change();
  requestAnimationFrame(() => classList.remove("no-animation"));
}

/** Scales, moves and rotates the picture in the image viewer. */
export function useTransforms(
  limits: ScaleLimits,
  measure: () => MeasuredSizes | null,
): Transforms {
  const [view, setView] = useState(START);
  const settling = useTimer();
  const turningBack = useTimer();

  const correctPosition = (): void => {
    const sizes = measure();
    if (!sizes) return;
    setView(({ position, ...old }) => {
      const scale = shownScale(old.scale, limits);
      return {
        ...old,
        position: position && limitPosition(position, sizes.picture, sizes.viewer, scale),
      };
    });
  };
  const turnBack = (): void =>
    withoutTransitions(() =>
      flushSync(() =>
        setView((old) => (old.rotate <= -360 ? { ...old, rotate: old.rotate + 360 } : old)),
      ),
    );

  return {
    view,
    scale: shownScale(view.scale, limits),
    changeScale(change) {
      setView((old) => ({ ...old, scale: change(old.scale) }));
      if (view.position) settling.start(correctPosition, SETTLE_TIME);
    },
    moveTo: (position) => setView((old) => ({ ...old, position })),
    turn() {
      const sizes = measure();
      const next = turned(view.rotate, sizes?.picture ?? null, sizes?.viewer ?? null);
      setView(next);
      // Reset a full rotation to 0, or the next reset would rotate the picture back visibly.
      if (isUpright(next)) {
        turningBack.start(() => requestAnimationFrame(turnBack), TURN_BACK_DELAY);
      }
    },
    reset: () => setView(START),
  };
}
