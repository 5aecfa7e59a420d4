import {
  Component,
  type CSSProperties,
  createRef,
  type MouseEvent as ReactMouseEvent,
  type ReactNode,
  type WheelEvent as ReactWheelEvent,
} from "react";
import { classes } from "@/utils/html-helper";
import { StatusMapper } from "@/utils/status";
import LoadedContent from "./layer-content";
import { FocusGuard, handleEntry, type Opener, returnFocus, takeFocus } from "./layer-focus";
import { addLayer, findCover, type LayerRelease, removeLayer } from "./layer-keys";
import {
  boxAttributesOf,
  type DisplayLayerProps,
  type LayerCallback,
  type LoadCallback,
} from "./layer-props";

const STAGE = new StatusMapper(["init", "ready", "shown", "hidden"], "init");
export type StageName = "init" | "ready" | "shown" | "hidden";

/** Renders the hidden state first, so that the CSS transition starts. */
const READY_TIME = 50;
const ANIMATION_TIME = 400;
const FIRST_ORDER = 1100;
/** Layers that don't block the window. */
const PASSING: ReadonlySet<string> = new Set(["messager", "contextmenu", "popover"]);
const WHEEL_PAUSE = 300;
const RIGHT_BUTTON = 2;

/** Lets the wheel scroll the content below a toast, whose backdrop only blocks clicks. */
function passWheelOn({ currentTarget: backdrop, nativeEvent }: ReactWheelEvent<HTMLElement>): void {
  const { clientX, clientY } = nativeEvent;
  backdrop.style.visibility = "hidden";
  setTimeout(() => backdrop.style.removeProperty("visibility"), WHEEL_PAUSE);
  const below = document.elementFromPoint(clientX, clientY);
  below?.dispatchEvent(new WheelEvent("wheel", nativeEvent));
}

let nextOrder = FIRST_ORDER;

interface DisplayLayerState {
  readonly stage: number;
  readonly style: CSSProperties | null;
  readonly zIndex: number;
}

/**
 * A single layer: a backdrop and a box with header, content and footer. The latest call of `show`
 * or `hide` determines its state, but the callbacks of all calls run.
 */
export default class DisplayLayer extends Component<DisplayLayerProps, DisplayLayerState> {
  static readonly STAGE = STAGE;

  static readonly defaultProps = {
    loadingContent: true,
    className: "layer",
    animation: "scale-from-top",
    backdrop: true,
    enableBackdropClick: true,
    show: true,
    hotkey: true,
  };

  override state: DisplayLayerState = {
    stage: STAGE.defaultValue,
    style: null,
    zIndex: nextOrder++,
  };

  /** Time of the last completed show in milliseconds, or 0. */
  lastShowTime = 0;
  /** The box element. */
  displayElement: HTMLDivElement | null = null;
  rootElement: HTMLDivElement | null = null;
  /** The element that had the focus before. */
  opener: Opener | null = null;
  /** Hidden, and removed unless it is shown again. */
  isGone = false;

  /** The current stage. The React state is updated later. */
  #stage = STAGE.defaultValue;
  #shownSince = Number.POSITIVE_INFINITY;
  #waitingShows: {
    readonly timer: number;
    readonly callbacks: (LayerCallback | undefined)[];
  } | null = null;
  /** The latest `show` or `hide`, which determines the final state. */
  #latestCall: symbol | null = null;
  readonly #content = createRef<LoadedContent>();

  get id(): string {
    return this.props.id ?? "";
  }

  get stageName(): StageName {
    return STAGE.getName(this.#stage) as StageName;
  }

  get isShow(): boolean {
    return this.isStage("shown");
  }

  get isHide(): boolean {
    return this.isStage("hidden");
  }

  get isOpen(): boolean {
    return this.isStage("ready") || this.isShow;
  }

  get zIndex(): number {
    return this.props.zIndex ?? this.state.zIndex;
  }

  /**
   * Whether this layer handles Enter while it is on top. Toasts don't, because
   * people continue typing.
   */
  get claimsKeys(): boolean {
    const { plugName, hotkey, backdrop } = this.props;
    return this.isShow && plugName !== "messager" && Boolean(hotkey || backdrop);
  }

  /**
   * Whether the layer blocks everything below it. Menus and popovers don't, because the next click
   * closes them.
   */
  get isCover(): boolean {
    const { plugName = "", backdrop } = this.props;
    return this.isOpen && Boolean(backdrop) && !PASSING.has(plugName);
  }

  get #takesFocus(): boolean {
    const { plugName, backdrop } = this.props;
    return plugName !== "messager" && Boolean(plugName || backdrop);
  }

  isStage(stage: StageName | number): boolean {
    return STAGE.isSame(this.#stage, stage);
  }

  changeStage(stage: StageName | number, callback?: () => void): void {
    this.#stage = STAGE.getValue(stage) ?? STAGE.defaultValue;
    if (this.isShow) this.#shownSince = performance.now();
    const zIndex = this.isShow ? nextOrder++ : undefined;
    this.setState((state) => ({ stage: this.#stage, zIndex: zIndex ?? state.zIndex }), callback);
  }

  setStyle(style: CSSProperties | null, callback?: () => void): void {
    this.setState({ style }, callback);
  }

  reset(): void {
    this.changeStage("init");
  }

  show(callback?: LayerCallback): void {
    this.#latestCall = Symbol("show");
    this.isGone = false;
    if (this.#waitingShows) {
      this.#waitingShows.callbacks.push(callback);
    } else if (this.isStage("init")) {
      this.changeStage("ready", () => this.#takeFocus());
      const timer = window.setTimeout(() => this.#showNow(), READY_TIME);
      this.#waitingShows = { timer, callbacks: [callback] };
    } else this.#enter(callback);
  }

  #showNow(): void {
    const waiting = this.#waitingShows;
    if (!waiting) return;
    window.clearTimeout(waiting.timer);
    this.#waitingShows = null;
    for (const callback of waiting.callbacks) this.#enter(callback);
  }

  #enter(callback: LayerCallback | undefined): void {
    this.props.onShow?.(this);
    this.changeStage("shown", () => {
      this.#takeFocus();
      this.#complete(() => {
        this.lastShowTime = Date.now();
        this.props.onShown?.(this);
        callback?.(this);
      });
    });
  }

  hide(callback?: LayerCallback): void {
    this.#showNow();
    const call = Symbol("hide");
    this.#latestCall = call;
    this.changeStage("hidden", () =>
      this.#complete(() => {
        if (this.#latestCall === call) {
          this.isGone = true;
          if (this.props.cache) this.reset();
        }
        this.props.onHidden?.(this);
        callback?.(this);
      }),
    );
    returnFocus(this);
    this.props.onHide?.(this);
  }

  #complete(action: () => void): void {
    if (this.props.animation) window.setTimeout(action, ANIMATION_TIME);
    else action();
  }

  loadContent(content = this.props.content, callback?: LoadCallback): void {
    this.#content.current?.load(content, (shown) => {
      this.props.onLoad?.(true, shown, this);
      callback?.(true, shown, this);
    });
  }

  override componentDidMount(): void {
    addLayer(this);
    if (!this.props.show) return;
    this.show();
    this.loadContent();
  }

  override componentWillUnmount(): void {
    removeLayer(this);
    window.clearTimeout(this.#waitingShows?.timer);
  }

  #takeFocus(): void {
    if (this.#takesFocus && this.isOpen) takeFocus(this);
  }

  /** Handles a released key that no control or input method has used. */
  handleKeyRelease({ event, pressedAt, topmost }: LayerRelease): void {
    const { hotkey, onAction } = this.props;
    if (!this.isShow || pressedAt < this.#shownSince) return;
    if (!hotkey && !this.rootElement?.contains(event.target as Node)) return;
    const isEnter = event.code === "Enter" || event.code === "NumpadEnter";
    if (isEnter && topmost !== this) return;
    if (event.code === "Escape") {
      onAction?.({ type: "cancel" });
      this.hide();
    } else if (isEnter && onAction) {
      onAction({ type: "submit" });
      this.hide();
    } else if (typeof hotkey === "function") hotkey(event, this);
  }

  readonly #handleBackdropClick = (): void => {
    if (this.props.enableBackdropClick && !this.props.modal) this.hide();
  };

  /** The right button closes a menu when pressed, and opens the menu of what is below. */
  readonly #handleBackdropPress = (event: ReactMouseEvent): void => {
    // A dialog keeps the focus, so that typing and Escape still reach it.
    if (findCover()) event.preventDefault();
    if (event.button === RIGHT_BUTTON && !this.isCover) this.#handleBackdropClick();
  };

  readonly #handleBoxClick = ({ target }: ReactMouseEvent): void => {
    const dismiss = target instanceof Element && target.closest("[data-dismiss], .dismiss-display");
    if (dismiss && this.displayElement?.contains(dismiss)) this.hide();
  };

  // With a new function at each render, both elements would be missing while another layer that is
  // rendered at the same time looks for the focus.
  readonly #setRoot = (element: HTMLDivElement | null): void => {
    this.rootElement = element;
  };
  readonly #setBox = (element: HTMLDivElement | null): void => {
    this.displayElement = element;
  };

  override render(): ReactNode {
    const { id, content, header, children, footer, style, animation, plugName, backdrop } =
      this.props;
    const stageName = STAGE.getName(this.state.stage);
    return (
      <div
        ref={this.#setRoot}
        className={classes(
          "display-layer",
          this.props.rootClassName,
          `display-stage-${stageName}`,
          plugName && `display-layer-${plugName}`,
          { "has-animation": Boolean(animation) },
        )}
        style={{ zIndex: this.zIndex }}
        // Tab would lead into a layer that is about to disappear.
        inert={stageName === "hidden"}
      >
        {backdrop && (
          // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: Escape does the same
          <div
            className={classes("display-backdrop", this.props.backdropClassName)}
            onMouseDown={this.#handleBackdropPress}
            onClick={this.#handleBackdropClick}
            onWheel={this.#takesFocus ? undefined : passWheelOn}
          >
            <div className="user-app-dragable dock-top" />
          </div>
        )}
        {this.#takesFocus && <FocusGuard side="start" />}
        {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it listens to the controls inside */}
        <div
          tabIndex={-1}
          onClick={this.#handleBoxClick}
          onFocus={this.#takesFocus ? undefined : (event) => handleEntry(this, event)}
          {...boxAttributesOf(this.props)}
          ref={this.#setBox}
          id={id}
          className={classes("display", animation, this.props.className, {
            in: stageName === "shown",
          })}
          style={{ ...style, ...this.state.style }}
        >
          {header}
          <div
            id={id && `${id}-content`}
            className={classes("content", this.props.contentClassName)}
          >
            <LoadedContent
              ref={this.#content}
              content={content}
              failView={this.props.contentLoadFail}
              loadingView={this.props.loadingContent}
            />
          </div>
          {children}
          {footer}
        </div>
        {this.#takesFocus && <FocusGuard side="end" />}
      </div>
    );
  }
}
