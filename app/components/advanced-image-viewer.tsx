/** Shows one picture that can be zoomed, rotated and dragged. */
import {
  type MouseEvent as ReactMouseEvent,
  type Ref,
  useCallback,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import lang from "@/core/lang";
import { classes } from "@/utils/html-helper";
import { getPageZoom } from "@/utils/page-zoom";
import { usePicture } from "./guarded-picture";
import { usePageEvent } from "./hooks/use-page-event";
import { useTimer } from "./hooks/use-timer";
import Icon from "./icon";
import ImageViewerActions, { type ImageViewerTexts } from "./image-viewer-actions";
import {
  isUpright,
  limitPosition,
  limitScale,
  type Point,
  percentOf,
  type Size,
  START,
  shownScale,
  turned,
  type View,
  wheelStep,
  zoomedIn,
  zoomedOut,
} from "./image-viewer-geometry";
import { BrokenMedia } from "./media-view";

type StoppableEvent = Pick<Event, "stopPropagation">;

/** Methods for the component that contains the viewer. */
export interface ImageViewerHandle {
  zoomIn(event?: StoppableEvent): void;
  zoomOut(event?: StoppableEvent): void;
  rotate90(event?: StoppableEvent): void;
  resetTransforms(): void;
  readonly isMovable: boolean;
  /** Null until the picture is loaded. */
  readonly imageElement: HTMLImageElement | null;
}

export interface AdvancedImageViewerProps extends ImageViewerTexts {
  ref?: Ref<ImageViewerHandle>;
  src: string;
  minScale?: number;
  maxScale?: number;
  wheelSpeed?: number;
  touchpadSpeed?: number;
  showScaleLabel?: boolean;
  showActions?: boolean;
  /** Called on a single click and on Escape. */
  onRequestClose?: (() => unknown) | undefined;
  /** Called for every key press on the page. */
  onKeyDown?: ((event: KeyboardEvent) => unknown) | undefined;
  /** Called with whether the picture is upright, so that it can be zoomed and dragged. */
  onMovableChange?: ((isMovable: boolean) => unknown) | undefined;
}

const DOUBLE_CLICK_TIME = 300;
const CLOSE_DELAY = 350;
const LABEL_TIME = 1000;
/** Duration of the scale animation. */
const SETTLE_TIME = 200;
const TURN_BACK_DELAY = 100;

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

function isOnControl({ target }: Event): boolean {
  return target instanceof Element && target.closest("a, button") !== null;
}

/** Returns the pointer's position in unzoomed pixels. */
function pointerAt({ pageX, pageY }: MouseEvent | ReactMouseEvent): Point {
  const zoom = getPageZoom();
  return { left: pageX / zoom, top: pageY / zoom };
}

/** Menus, dialogs and toasts above the viewer handle their own clicks. */
function isInOtherLayer({ target }: Event, viewer: HTMLElement | null): boolean {
  const layer = target instanceof Element ? target.closest(".display-layer") : null;
  return layer !== null && !layer.contains(viewer);
}

function Viewer({
  ref,
  src,
  minScale = 0.1,
  maxScale = 10,
  wheelSpeed = 1,
  touchpadSpeed = 1,
  showScaleLabel = true,
  showActions = false,
  onRequestClose,
  onKeyDown,
  onMovableChange,
  ...texts
}: AdvancedImageViewerProps) {
  const limits = { minScale, maxScale };
  const [view, setView] = useState(START);
  const [picture, setPicture] = useState<"loading" | "shown" | "broken">(
    src ? "loading" : "broken",
  );
  const [isLabelShown, setLabelShown] = useState(false);
  const viewerElement = useRef<HTMLDivElement>(null);
  const imageElement = useRef<HTMLImageElement>(null);
  const load = usePicture(src);
  const takeImage = useCallback(
    (image: HTMLImageElement | null) => {
      imageElement.current = image;
      return load(image);
    },
    [load],
  );
  const press = useRef({
    isDown: false,
    isDrag: false,
    x: 0,
    y: 0,
    lastRelease: Number.NEGATIVE_INFINITY,
  });
  const closing = useTimer();
  const label = useTimer();
  const settling = useTimer();
  const turningBack = useTimer();
  const isMovable = isUpright(view);
  const scale = shownScale(view.scale, limits);

  const measure = (): { picture: Size; viewer: Size } | null => {
    const image = imageElement.current;
    const viewer = viewerElement.current;
    if (!image || !viewer) return null;
    return {
      picture: { width: image.offsetWidth, height: image.offsetHeight },
      viewer: { width: viewer.clientWidth, height: viewer.clientHeight },
    };
  };

  const changeScale = (change: (scale: number) => number): void => {
    setView((old) => ({ ...old, scale: change(old.scale) }));
    if (!view.position) return;
    settling.start(() => {
      const sizes = measure();
      if (!sizes) return;
      setView((old) => ({
        ...old,
        position:
          old.position &&
          limitPosition(old.position, sizes.picture, sizes.viewer, shownScale(old.scale, limits)),
      }));
    }, SETTLE_TIME);
  };
  const zoomIn = (event?: StoppableEvent): void => {
    event?.stopPropagation();
    changeScale((old) => zoomedIn(old, limits));
  };
  const zoomOut = (event?: StoppableEvent): void => {
    event?.stopPropagation();
    changeScale((old) => zoomedOut(old, limits));
  };
  const resetTransforms = (): void => setView(START);
  const rotate90 = (event?: StoppableEvent): void => {
    event?.stopPropagation();
    const sizes = measure();
    const next = turned(view.rotate, sizes?.picture ?? null, sizes?.viewer ?? null);
    setView(next);
    if (!isUpright(next)) return;
    // Reset a full rotation to 0, or the next reset would rotate the picture back visibly.
    const turnBack = () =>
      withoutTransitions(() =>
        flushSync(() =>
          setView((old) => (old.rotate <= -360 ? { ...old, rotate: old.rotate + 360 } : old)),
        ),
      );
    turningBack.start(() => requestAnimationFrame(turnBack), TURN_BACK_DELAY);
  };
  useImperativeHandle(ref, () => ({
    zoomIn,
    zoomOut,
    rotate90,
    resetTransforms,
    isMovable,
    get imageElement() {
      return imageElement.current;
    },
  }));

  const notifyMovable = useEffectEvent(() => onMovableChange?.(isMovable));
  useEffect(() => {
    notifyMovable();
  }, [isMovable]);

  const labelledScale = useRef(view.scale);
  useEffect(() => {
    if (labelledScale.current === view.scale) return;
    labelledScale.current = view.scale;
    setLabelShown(true);
    label.start(() => setLabelShown(false), LABEL_TIME);
  }, [view.scale, label]);

  /** Returns the position for a drag, or undefined if the picture can't be dragged. */
  const positionAt = (event: MouseEvent): View["position"] | undefined => {
    const sizes = measure();
    if (!isMovable || !sizes || event.target !== imageElement.current) return undefined;
    const { width, height } = sizes.picture;
    if (width * scale <= sizes.viewer.width && height * scale <= sizes.viewer.height) {
      return undefined;
    }
    const { left, top } = pointerAt(event);
    const point = { left: left - press.current.x, top: top - press.current.y };
    return limitPosition(point, sizes.picture, sizes.viewer, scale);
  };
  const handlePress = (event: ReactMouseEvent<HTMLImageElement>): void => {
    if (event.button !== 0) return;
    const { offsetLeft, offsetTop } = event.currentTarget;
    const { left, top } = pointerAt(event);
    Object.assign(press.current, {
      isDown: true,
      isDrag: false,
      x: left - offsetLeft,
      y: top - offsetTop,
    });
  };
  usePageEvent("mousemove", (event) => {
    if (!press.current.isDown) return;
    const position = positionAt(event);
    if (position === undefined) return;
    press.current.isDrag = true;
    setView((old) => ({ ...old, position }));
  });
  usePageEvent("mouseup", (event) => {
    if (event.button !== 0) return;
    const { isDrag, lastRelease } = press.current;
    Object.assign(press.current, { isDown: false, isDrag: false });
    if (isOnControl(event) || isInOtherLayer(event, viewerElement.current)) return;
    const position = isDrag ? positionAt(event) : undefined;
    if (position !== undefined) setView((old) => ({ ...old, position }));
    else if (event.timeStamp - lastRelease < DOUBLE_CLICK_TIME) {
      closing.stop();
      resetTransforms();
    } else closing.start(() => onRequestClose?.(), CLOSE_DELAY);
    press.current.lastRelease = event.timeStamp;
  });
  usePageEvent("keydown", (event) => {
    if (event.key === "Escape" && !event.defaultPrevented) onRequestClose?.();
    onKeyDown?.(event);
  });

  const handleWheel = useEffectEvent((event: WheelEvent & { wheelDelta?: number }) => {
    event.preventDefault(); // otherwise a pinch zooms the page
    if (!isMovable) return;
    const { ctrlKey, deltaY, wheelDelta = -deltaY } = event;
    const speed = { wheelSpeed, touchpadSpeed };
    changeScale((old) =>
      limitScale(old + wheelStep({ ctrlKey, deltaY, wheelDelta }, old, speed), limits),
    );
  });
  useEffect(() => {
    const viewer = viewerElement.current;
    const listener = (event: WheelEvent) => handleWheel(event);
    viewer?.addEventListener("wheel", listener, { passive: false });
    return () => viewer?.removeEventListener("wheel", listener);
  }, []);

  return (
    <div ref={viewerElement} className="image-viewer">
      {picture === "loading" && (
        <Icon name="loading" className="image-viewer-wait spin" size={32} />
      )}
      {picture === "broken" ? (
        <BrokenMedia mediaType="image" brokenMessage={lang.string("error.CANNOT_HANDLE_IMAGE")} />
      ) : (
        <img
          ref={takeImage}
          className={classes("image-viewer-picture", { loading: picture === "loading" })}
          style={{
            transform: `scale(${scale}) rotate(${view.rotate}deg)`,
            ...(view.position && { position: "absolute", ...view.position }),
          }}
          alt={src}
          aria-label={lang.string("file.image.title")}
          draggable={false}
          onMouseDown={handlePress}
          onLoad={() => setPicture("shown")}
          onError={() => setPicture("broken")}
        />
      )}
      {showScaleLabel && (
        <div className={classes("image-viewer-scale", { shown: isLabelShown })}>
          {percentOf(scale)}%
        </div>
      )}
      {showActions && (
        <ImageViewerActions
          {...texts}
          movable={isMovable}
          zoomOut={zoomOut}
          zoomIn={zoomIn}
          resetTransforms={resetTransforms}
          rotate90={rotate90}
        />
      )}
    </div>
  );
}

/** A new picture starts upright, centred and unscaled. */
const AdvancedImageViewer = (props: AdvancedImageViewerProps) => (
  <Viewer key={props.src} {...props} />
);
export default AdvancedImageViewer;
