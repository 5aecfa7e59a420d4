/** Shows pictures, videos and sounds one at a time. The items come from an obtainer. */
import {
  type MouseEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from "react";
import { classes } from "@/utils/html-helper";
import { throttle } from "@/utils/throttle";
import AdvancedImageViewer, { type ImageViewerHandle } from "./advanced-image-viewer";
import Button from "./button";
import { usePageEvent } from "./hooks/use-page-event";
import { useTimer } from "./hooks/use-timer";
import Icon from "./icon";
import { zoomByKey } from "./image-viewer";
import ImageViewerActions, { type ImageViewerTexts } from "./image-viewer-actions";
import MediaHolder from "./media-holder";
import type { MediaType } from "./media-view";

export interface MediaItem {
  readonly src?: string | undefined;
  readonly mediaType?: MediaType;
  readonly title?: string;
  /** Default name for saving. */
  readonly fileName?: string | undefined;
  /** False if there is no such item, undefined if it is unknown. */
  readonly prev?: object | boolean;
  readonly next?: object | boolean;
  /** Shown instead of the media. */
  readonly errorMessage?: string;
}

/**
 * Provides items on demand. The preview passes them back unchanged, so the obtainer can store
 * additional members in them.
 */
export interface MediaObtainer<Item extends MediaItem = MediaItem> {
  readonly current?: Item;
  obtainCurrent?(): Promise<Item | null | undefined>;
  obtain?(item: Item): Promise<Item | null | undefined>;
  obtainPrev?(item: Item): Promise<Item | null | undefined>;
  obtainNext?(item: Item): Promise<Item | null | undefined>;
}

interface PicturePlace {
  readonly x: number;
  readonly y: number;
}

interface PictureSize {
  readonly width: number;
  readonly height: number;
}

export interface MediaPreviewProps extends ImageViewerTexts {
  // biome-ignore lint/suspicious/noExplicitAny: each obtainer has items of its own kind, and gets only these
  obtainer: MediaObtainer<any>;
  onRequestClose?: () => unknown;
  /** Called after an item from the obtainer is rendered. */
  onShow?: (item: MediaItem) => unknown;
  /** Title before the item's own title. True shows only the item's title. */
  title?: string | true | undefined;
  showActions?: boolean;
  prevText?: string;
  nextText?: string;
  obtainText?: string;
  onContextMenu?: (place: PicturePlace, src: string, size: PictureSize) => unknown;
  handleMediaSaveAs?: (src: string) => unknown;
  className?: string;
}

const HIDE_DELAY = 2000;

const TITLE_GLYPHS = {
  image: "mdi-image-search-outline",
  video: "mdi-video",
  audio: "mdi-music",
} as const;

type Side = "prev" | "next";

const SIDES = {
  prev: { operation: "obtainPrev", icon: "mdi-chevron-left", hint: "hint--right" },
  next: { operation: "obtainNext", icon: "mdi-chevron-right", hint: "hint--left" },
} as const;

/** Wrapped in an object, because the obtainer can return the same item after changing it. */
interface Delivery {
  readonly item: MediaItem;
  /** False for the initial item. */
  readonly isObtained: boolean;
}

function checkObtainer(obtainer: MediaObtainer | undefined): void {
  if (obtainer?.current || obtainer?.obtainCurrent) return;
  throw new Error(
    'The prop "obtainer" of MediaPreview must be a object and implement "current" prop or "obtainCurrent" func to provide current image information.',
  );
}

/** Returns whether the buttons are visible. They disappear after a while without mouse movement. */
function useButtonsShown(): boolean {
  const [isShown, setShown] = useState(true);
  const hiding = useTimer();
  const [show] = useState(() =>
    throttle(() => {
      setShown(true);
      hiding.start(() => setShown(false), HIDE_DELAY);
    }),
  );
  usePageEvent("mousemove", show);
  useEffect(() => hiding.start(() => setShown(false), HIDE_DELAY), [hiding]);
  return isShown;
}

function titleOf(title: MediaPreviewProps["title"], item: MediaItem): string {
  return [title === true ? "" : title, item.title].filter(Boolean).join(" - ");
}

/** Clicks on these elements don't close the preview. */
const isOnControl = ({ target }: MouseEvent): boolean =>
  target instanceof Element && target.closest("a, button, img, video, audio") !== null;

/** Whether the initial item still has to be loaded. */
const isAwaited = ({ current, obtainCurrent }: MediaObtainer): boolean =>
  !current || Boolean(obtainCurrent && !current.src && !current.errorMessage);

interface ObtainedItem {
  readonly item: MediaItem;
  readonly isLoading: boolean;
  /** Shows the requested item. If there is none, the previous one stays. */
  show(request: Promise<MediaItem | null | undefined>, hidesPrevious?: boolean): void;
}

/** Returns the current item. Only the latest request counts. */
function useObtainedItem(
  obtainer: MediaObtainer,
  onShow: MediaPreviewProps["onShow"],
): ObtainedItem {
  const [delivery, setDelivery] = useState<Delivery>(() => {
    checkObtainer(obtainer);
    return { item: obtainer.current ?? {}, isObtained: false };
  });
  const [isLoading, setLoading] = useState(() => isAwaited(obtainer));
  const latestRequest = useRef<unknown>(null);

  const take = async (request: Promise<MediaItem | null | undefined>): Promise<void> => {
    latestRequest.current = request;
    let answer: MediaItem | null | undefined;
    try {
      answer = await request;
    } catch (error) {
      console.error("The media could not be loaded.", error);
    }
    if (latestRequest.current !== request) return;
    if (answer) setDelivery({ item: answer, isObtained: true });
    setLoading(false);
  };
  useEffect(() => {
    if (obtainer.obtainCurrent) void take(obtainer.obtainCurrent());
    return () => {
      latestRequest.current = null;
    };
  }, []);
  const notifyShown = useEffectEvent((item: MediaItem) => {
    onShow?.(item);
  });
  useEffect(() => {
    if (delivery.isObtained) notifyShown(delivery.item);
  }, [delivery]);

  return {
    item: delivery.item,
    isLoading,
    show(request, hidesPrevious = false) {
      if (hidesPrevious) setLoading(true);
      void take(request);
    },
  };
}

export default function MediaPreview({
  obtainer,
  onRequestClose,
  onShow,
  title,
  showActions = false,
  prevText = "Previous",
  nextText = "Next",
  obtainText = "Obtain",
  onContextMenu,
  handleMediaSaveAs,
  className,
  ...texts
}: MediaPreviewProps) {
  const { item, isLoading, show } = useObtainedItem(obtainer, onShow);
  const [isMovable, setMovable] = useState(true);
  const areButtonsShown = useButtonsShown();
  const element = useRef<HTMLDivElement>(null);
  const viewer = useRef<ImageViewerHandle>(null);
  const { src = "", mediaType = "image", errorMessage } = item;
  const isPicture = !isLoading && !errorMessage && mediaType === "image";

  const step = (side: Side): void => {
    const { operation } = SIDES[side];
    if (isLoading || !obtainer[operation] || item[side] === false) return;
    // The clicked button disappears, so the preview itself needs the focus.
    element.current?.focus({ preventScroll: true });
    show(obtainer[operation](item), true);
  };

  usePageEvent("keydown", (event) => {
    if (event.defaultPrevented) return; // handled by a menu above
    if (event.target instanceof HTMLMediaElement) return; // media players use the same keys
    if (event.key === "ArrowLeft") step("prev");
    else if (event.key === "ArrowRight") step("next");
    else zoomByKey(viewer.current, event);
  });
  const handleContextMenu = (event: MouseEvent): void => {
    if (!isPicture || !onContextMenu) return;
    event.preventDefault();
    const { naturalWidth: width = 0, naturalHeight: height = 0 } =
      viewer.current?.imageElement ?? {};
    onContextMenu({ x: event.clientX, y: event.clientY }, src, { width, height });
  };
  /**
   * The image viewer handles clicks on pictures itself. Other media are closed by a click next to
   * them.
   */
  const handleClick = (event: MouseEvent): void => {
    if (isOnControl(event)) event.stopPropagation();
    else if (!isPicture) onRequestClose?.();
  };
  /** Removes the focus from a clicked button, so that it doesn't handle the next key press. */
  const act = (action: () => unknown) => (event: MouseEvent<HTMLElement>) => {
    if (event.detail > 0) event.currentTarget.blur();
    action();
  };

  const renderSideButton = (side: Side, text: string): ReactNode => {
    const { operation, icon, hint } = SIDES[side];
    if (!item[side] || !obtainer[operation]) return null;
    return (
      <Button
        btnClass=""
        className={classes("media-preview-step", side, hint)}
        icon={{ name: icon, size: 80 }}
        data-hint={text}
        onMouseUp={(event) => event.button === 0 && step(side)}
        onClick={(event) => event.detail === 0 && step(side)}
      />
    );
  };
  const renderMedia = (): ReactNode => {
    if (errorMessage) {
      return (
        <div className="note">
          <Icon name="image-off" />
          <span>{errorMessage}</span>
          <Button
            icon="mdi-reload"
            label={obtainText}
            onClick={() => obtainer.obtain && show(obtainer.obtain(item))}
          />
        </div>
      );
    }
    if (mediaType !== "image") {
      return (
        <MediaHolder
          source={src}
          mediaType={mediaType}
          hint={item.title}
          style={{ maxWidth: "100%", maxHeight: "100%" }}
        />
      );
    }
    return (
      <>
        <AdvancedImageViewer
          ref={viewer}
          src={src}
          onRequestClose={onRequestClose}
          onMovableChange={setMovable}
        />
        {showActions && (
          <ImageViewerActions
            {...texts}
            movable={isMovable}
            zoomOut={act(() => viewer.current?.zoomOut())}
            zoomIn={act(() => viewer.current?.zoomIn())}
            resetTransforms={act(() => viewer.current?.resetTransforms())}
            rotate90={act(() => viewer.current?.rotate90())}
            handleActionSaveAs={handleMediaSaveAs && act(() => handleMediaSaveAs(src))}
          />
        )}
      </>
    );
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: keys have Escape
    <div
      ref={element}
      tabIndex={-1}
      className={classes("media-preview", className, { "buttons-shown": areButtonsShown })}
      onClick={handleClick}
    >
      {title && (
        <header className="media-preview-title">
          <Icon name={TITLE_GLYPHS[mediaType]} size={16} className="muted" /> {"\u00a0"}
          {titleOf(title, item)}
        </header>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the menu key reaches it from the buttons */}
      <div className="media-preview-content" onContextMenu={handleContextMenu}>
        {isLoading ? (
          <Icon name="mdi-loading" size={64} className="muted spin" />
        ) : (
          <>
            {renderSideButton("prev", prevText)}
            {renderMedia()}
            {renderSideButton("next", nextText)}
          </>
        )}
      </div>
    </div>
  );
}
