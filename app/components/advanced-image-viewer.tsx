/** Shows one picture that can be zoomed, rotated and dragged. */
import {
  type Ref,
  useCallback,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import lang from "@/core/lang";
import { classes } from "@/utils/html-helper";
import { usePicture } from "./guarded-picture";
import { usePageEvent } from "./hooks/use-page-event";
import { useTimer } from "./hooks/use-timer";
import Icon from "./icon";
import {
  isUpright,
  limitPosition,
  limitScale,
  percentOf,
  wheelStep,
  zoomedIn,
  zoomedOut,
} from "./image-viewer/geometry";
import { usePicturePointer } from "./image-viewer/pointer";
import { type MeasuredSizes, useTransforms } from "./image-viewer/transforms";
import ImageViewerActions, { type ImageViewerTexts } from "./image-viewer-actions";
import { BrokenMedia } from "./media-view";

/**
 * The only method the zoom and turn methods use, so a React event and a DOM event both fit.
 */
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

const LABEL_TIME = 1000;

/**
 * The state below belongs to one picture. It isn't cleared when `src` changes, so the component
 * depends on the `key` that its wrapper derives from the address.
 */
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
  // An empty address starts as "broken", so no image element is drawn and the viewer doesn't wait
  // for a load event.
  const [picture, setPicture] = useState<"loading" | "shown" | "broken">(
    src ? "loading" : "broken",
  );
  const [isLabelShown, setLabelShown] = useState(false);
  const viewerElement = useRef<HTMLDivElement>(null);
  const imageElement = useRef<HTMLImageElement>(null);
  const load = usePicture(src);
  // React calls a ref function again whenever its identity changes, so this one is only renewed
  // together with `load`. The result of `load` is passed on because React runs a returned function
  // as the ref's cleanup.
  const takeImage = useCallback(
    (image: HTMLImageElement | null) => {
      imageElement.current = image;
      return load(image);
    },
    [load],
  );
  // Offset sizes ignore CSS transforms: a picture laid out 400 px wide still measures 400 at scale
  // 2, so the scale has to be passed along separately. Null while either element is missing, as
  // for a broken picture.
  const measure = (): MeasuredSizes | null => {
    const image = imageElement.current;
    const viewer = viewerElement.current;
    if (!image || !viewer) return null;
    return {
      picture: { width: image.offsetWidth, height: image.offsetHeight },
      viewer: { width: viewer.clientWidth, height: viewer.clientHeight },
    };
  };
  const { view, scale, changeScale, moveTo, turn, reset } = useTransforms(limits, measure);
  const label = useTimer();
  // Dragging and the wheel check this flag below, whereas `zoomIn` and `zoomOut` don't check it
  // themselves.
  const isMovable = isUpright(view);

  // The event is optional because the method is also offered through the handle, where there may
  // be no event to stop.
  const zoomIn = (event?: StoppableEvent): void => {
    event?.stopPropagation();
    changeScale((old) => zoomedIn(old, limits));
  };
  const zoomOut = (event?: StoppableEvent): void => {
    event?.stopPropagation();
    changeScale((old) => zoomedOut(old, limits));
  };
  const rotate90 = (event?: StoppableEvent): void => {
    event?.stopPropagation();
    turn();
  };
  // Without a dependency list, the handle is rebuilt after each render, which keeps `isMovable`
  // and the methods current.
  useImperativeHandle(ref, () => ({
    zoomIn,
    zoomOut,
    rotate90,
    resetTransforms: reset,
    isMovable,
    // A getter, since the ref is filled and emptied without a new handle being made.
    get imageElement() {
      return imageElement.current;
    },
  }));

  // As an effect event, it reads the latest callback without being a dependency. The parent is
  // told once at the start and then only when the value changes, not when it passes a new
  // function.
  const notifyMovable = useEffectEvent(() => onMovableChange?.(isMovable));
  useEffect(() => {
    notifyMovable();
  }, [isMovable]);

  // Holds the scale that was announced last. It begins with the initial one, so the label stays
  // hidden until the first zoom, and an effect that runs again with an unchanged scale is ignored.
  const labelledScale = useRef(view.scale);
  useEffect(() => {
    if (labelledScale.current === view.scale) return;
    labelledScale.current = view.scale;
    setLabelShown(true);
    label.start(() => setLabelShown(false), LABEL_TIME);
  }, [view.scale, label]);

  const handlePress = usePicturePointer({
    viewer: viewerElement,
    // Gives a position only if the picture is upright, both elements exist and `target` is the
    // picture itself, not a button or the background.
    limitDrag(position, target) {
      const sizes = measure();
      if (!isMovable || !sizes || target !== imageElement.current) return null;
      return limitPosition(position, sizes.picture, sizes.viewer, scale);
    },
    onMove: moveTo,
    onClick: () => onRequestClose?.(),
    onDoubleClick: reset,
  });
  usePageEvent("keydown", (event) => {
    // Closing respects an Escape that something else has already handled, but `onKeyDown` gets the
    // event in either case.
    if (event.key === "Escape" && !event.defaultPrevented) onRequestClose?.();
    onKeyDown?.(event);
  });

  // The listener is registered once, so it goes through an effect event to see the current
  // `isMovable`, limits and speeds. The default is prevented even for a turned picture that
  // doesn't zoom.
  const handleWheel = useEffectEvent((event: WheelEvent & { wheelDelta?: number }) => {
    event.preventDefault(); // otherwise a pinch zooms the page
    if (!isMovable) return;
    // `wheelDelta` isn't standard and may be missing. It runs against `deltaY`, so a `deltaY` of
    // 100 is replaced by -100.
    const { ctrlKey, deltaY, wheelDelta = -deltaY } = event;
    const speed = { wheelSpeed, touchpadSpeed };
    changeScale((old) =>
      limitScale(old + wheelStep({ ctrlKey, deltaY, wheelDelta }, old, speed), limits),
    );
  });
  useEffect(() => {
    const viewer = viewerElement.current;
    const listener = (event: WheelEvent) => handleWheel(event);
    // Registered by hand because React's own wheel listeners are passive, and `preventDefault` has
    // no effect in those.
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
          resetTransforms={reset}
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
