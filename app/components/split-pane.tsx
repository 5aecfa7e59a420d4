import {
  type CSSProperties,
  type HTMLAttributes,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from "react";
import { classes } from "@/utils/html-helper";
import { boundsOf, getPageZoom } from "@/utils/page-zoom";

export interface SplitPaneProps extends Omit<HTMLAttributes<HTMLDivElement>, "onChange"> {
  /** One or two panes. A single one fills the space. */
  children?: ReactNode;
  /** "vertical" places the panes side by side. */
  split?: "vertical" | "horizontal";
  /** The pane with the fixed size. The other one fills the rest. */
  primary?: "first" | "second";
  /** Controls the size. By default, the component stores it itself. */
  size?: number | undefined;
  defaultSize?: number | undefined;
  minSize?: number;
  maxSize?: number | undefined;
  onChange?: ((size: number) => void) | undefined;
  className?: string | undefined;
  pane1ClassName?: string;
  pane2ClassName?: string;
  resizerClassName?: string;
  paneStyle?: CSSProperties;
  pane1Style?: CSSProperties;
  pane2Style?: CSSProperties;
  resizerStyle?: CSSProperties;
}

const KEY_STEP = 10;

const isEmpty = (pane: ReactNode): boolean =>
  pane === null || pane === undefined || pane === "" || typeof pane === "boolean";

/** Two panes with a separator that can be dragged or moved with the arrow keys. */
export default function SplitPane({
  children,
  split = "vertical",
  primary = "first",
  size,
  defaultSize,
  minSize = 50,
  maxSize,
  onChange,
  className,
  pane1ClassName,
  pane2ClassName,
  resizerClassName,
  paneStyle,
  pane1Style,
  pane2Style,
  resizerStyle,
  ...rest
}: SplitPaneProps) {
  const [ownSize, setOwnSize] = useState(size || defaultSize || minSize);
  const [isDragged, setDragged] = useState(false);
  /** State of the current drag, because several events can occur between two renders. */
  const drag = useRef({ size: 0, at: 0 });
  const isSideBySide = split === "vertical";
  const shownSize = size || ownSize;

  const resize = (from: number, distance: number): number => {
    const wanted = from + (primary === "first" ? distance : -distance);
    const next = Math.max(minSize, maxSize ? Math.min(maxSize, wanted) : wanted);
    setOwnSize(next);
    if (next !== from) onChange?.(next);
    return next;
  };
  const placeOf = ({ clientX, clientY }: MouseEvent): number =>
    (isSideBySide ? clientX : clientY) / getPageZoom();
  /** Returns the actual size, which CSS can limit. */
  const measure = (seam: Element): number => {
    const pane = primary === "first" ? seam.previousElementSibling : seam.nextElementSibling;
    if (!pane) return shownSize;
    const { width, height } = boundsOf(pane);
    return Math.round(isSideBySide ? width : height);
  };

  const startDrag = (event: MouseEvent<HTMLElement>): void => {
    if (event.button !== 0) return;
    event.preventDefault(); // keeps the focus
    const selection = window.getSelection();
    // The caret stays, because typed text would be lost without it.
    if (!selection?.isCollapsed) selection?.collapseToEnd();
    drag.current = { size: measure(event.currentTarget), at: placeOf(event) };
    setDragged(true);
  };
  const followDrag = (event: MouseEvent): void => {
    const at = placeOf(event);
    drag.current = { size: resize(drag.current.size, at - drag.current.at), at };
  };
  useEffect(() => {
    const stop = () => setDragged(false);
    document.addEventListener("mouseup", stop);
    return () => document.removeEventListener("mouseup", stop);
  }, []);

  const moveByKey = (event: KeyboardEvent<HTMLElement>): void => {
    const [back, ahead] = isSideBySide ? ["ArrowLeft", "ArrowRight"] : ["ArrowUp", "ArrowDown"];
    if (event.key !== back && event.key !== ahead) return;
    event.preventDefault();
    resize(measure(event.currentTarget), event.key === ahead ? KEY_STEP : -KEY_STEP);
  };

  const panes = Array.isArray(children) ? children : [children];
  const isAlone = isEmpty(panes[0]) || isEmpty(panes[1]);
  const renderPane = (index: 0 | 1, name: string | undefined, style: CSSProperties | undefined) => {
    if (isEmpty(panes[index])) return null;
    const isFixed = !isAlone && (primary === "first") === (index === 0);
    return (
      <div
        className={classes("-relative", name)}
        style={{
          flex: isFixed ? `0 0 ${shownSize}px` : "1 1 0",
          minWidth: 0,
          minHeight: 0,
          ...style,
        }}
      >
        {panes[index]}
      </div>
    );
  };
  return (
    <div
      style={paneStyle}
      {...rest}
      {...(isDragged && { onMouseMove: followDrag })}
      className={classes("SplitPane", className, split)}
    >
      {renderPane(0, pane1ClassName, pane1Style)}
      {!isAlone && (
        // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved
        <div
          role="separator"
          tabIndex={0}
          aria-orientation={split}
          aria-valuenow={shownSize}
          aria-valuemin={minSize}
          aria-valuemax={maxSize || undefined}
          className={classes("Resizer", split, resizerClassName, { dragged: isDragged })}
          style={resizerStyle}
          draggable={false}
          onMouseDown={startDrag}
          onDragStart={(event) => event.preventDefault()}
          onKeyDown={moveByKey}
        />
      )}
      {renderPane(1, pane2ClassName, pane2Style)}
      {isDragged && <div className={classes("SplitPane-veil", split)} />}
    </div>
  );
}
