import { Component, type CSSProperties, type ReactNode, useEffect } from "react";
import ErrorBoundary from "@/components/error-boundary";
import fuid from "@/utils/fuid";
import DisplayLayer from "./display-layer";
import { holdFocus } from "./layer-focus";
import type { DisplayLayerProps, LayerCallback, LayerContent, LoadCallback } from "./layer-props";
import { replaceLostFocus } from "./lost-focus";
import { dropSecondClick } from "./second-click";

export type LayerId = string | null | undefined;
type HideCallback = (found?: false) => void;
type LayerHandler = (layer: DisplayLayer, props: DisplayLayerProps) => void;

const CLICK_EVENTS = ["mousedown", "click", "dblclick"] as const;

interface LayerItem {
  /** Unique, because an id can be shown again before its previous layer is removed. */
  readonly key: string;
  props: DisplayLayerProps;
  ref: DisplayLayer | null;
  /** Callback of the latest `show`, called after each completed show. */
  callback: LayerCallback | null | undefined;
  /** Calls that wait until the layer is mounted. */
  readonly waiting: (() => void)[];
  /** Properties of the hides in progress, so that each calls the handlers that it started with. */
  readonly leaving: DisplayLayerProps[];
  readonly attach: (layer: DisplayLayer | null) => void;
}

const isRaisingOnly = (props: DisplayLayerProps): boolean =>
  Object.entries(props).every(
    ([name, value]) => value === undefined || name === "style" || name === "cache" || name === "id",
  );

/** Shown if a layer itself can't be rendered, for example because of its heading. */
function BrokenLayer({ remove }: { remove: () => void }) {
  useEffect(remove, [remove]);
  return null;
}

/** Renders the layers of a page and stores them by id. */
export default class DisplayContainer extends Component {
  /** Called whenever a layer begins to show. */
  static onShownHandler: LayerHandler | null = null;
  static onHiddenHandler: LayerHandler | null = null;

  readonly #items = new Map<string, LayerItem>();

  override componentDidMount(): void {
    window.addEventListener("focus", holdFocus, true);
    window.addEventListener("focusout", replaceLostFocus);
    for (const type of CLICK_EVENTS) window.addEventListener(type, dropSecondClick, true);
  }

  override componentWillUnmount(): void {
    window.removeEventListener("focus", holdFocus, true);
    window.removeEventListener("focusout", replaceLostFocus);
    for (const type of CLICK_EVENTS) window.removeEventListener(type, dropSecondClick, true);
  }

  getItem(id: LayerId): LayerItem | undefined {
    return this.#items.get(id ?? "");
  }

  /** The visible layer that was shown last. */
  get lastShowItem(): LayerItem | undefined {
    let last: LayerItem | undefined;
    for (const item of this.#items.values()) {
      if (!item.ref?.isShow) continue;
      if (!last?.ref || item.ref.lastShowTime > last.ref.lastShowTime) last = item;
    }
    return last;
  }

  show(props: DisplayLayerProps, callback?: LayerCallback | null): DisplayLayer | null {
    props.id ||= fuid();
    const item = this.getItem(props.id);
    if (!item) {
      this.#add(props.id, props, callback);
      return null;
    }
    const { ref: layer } = item;
    if (!layer) {
      item.waiting.push(() => this.show(props, callback));
      return null;
    }
    if (isRaisingOnly(props)) {
      if (props.cache && props.style) layer.setStyle(props.style);
      layer.show(callback ?? undefined);
      return layer;
    }
    item.props = props;
    item.callback = null;
    this.forceUpdate();
    if (props.content !== undefined) layer.loadContent(props.content);
    if (!layer.isShow) layer.show(callback ?? undefined);
    else callback?.(layer);
    return layer;
  }

  #add(id: string, props: DisplayLayerProps, callback: LayerCallback | null | undefined): void {
    const item: LayerItem = {
      key: fuid(),
      props,
      ref: null,
      callback,
      waiting: [],
      leaving: [],
      attach: (layer) => {
        item.ref = layer;
        if (layer) for (const call of item.waiting.splice(0)) call();
      },
    };
    this.#items.set(id, item);
    this.forceUpdate();
  }

  #remove(id: string, item: LayerItem): void {
    if (this.#items.get(id) !== item) return;
    this.#items.delete(id);
    this.forceUpdate();
  }

  hide(
    id?: LayerId,
    callback?: HideCallback | null,
    remove: boolean | "auto" = "auto",
  ): DisplayLayer | null {
    const item = id ? this.getItem(id) : this.lastShowItem;
    if (!item) {
      callback?.(false);
      return null;
    }
    if (!item.ref) {
      item.waiting.push(() => this.hide(item.props.id, callback, remove));
      return null;
    }
    item.ref.hide((layer) => {
      const isRemoved = remove === "auto" ? !item.props.cache : remove;
      if (isRemoved && layer.isGone) this.#remove(layer.id, item);
      callback?.();
    });
    return item.ref;
  }

  remove(id?: LayerId, callback?: HideCallback | null): DisplayLayer | null {
    return this.hide(id, callback, true);
  }

  load(id: LayerId, content?: LayerContent, callback?: LoadCallback): DisplayLayer | null {
    return this.#withLayer(id, (layer) => layer.loadContent(content, callback));
  }

  setStyle(id: LayerId, style: CSSProperties | null, callback?: () => void): DisplayLayer | null {
    return this.#withLayer(id, (layer) => layer.setStyle(style, callback));
  }

  #withLayer(id: LayerId, action: (layer: DisplayLayer) => void): DisplayLayer | null {
    const item = this.getItem(id);
    if (!item) console.error(`Cannot find display layer with id ${id}.`);
    else if (item.ref) action(item.ref);
    else item.waiting.push(() => item.ref && action(item.ref));
    return item?.ref ?? null;
  }

  /** The handlers read the current item, because another `show` can replace it. */
  #draw(id: string, item: LayerItem): ReactNode {
    const handleShow = (layer: DisplayLayer) => {
      DisplayContainer.onShownHandler?.(layer, item.props);
      item.props.onShow?.(layer);
    };
    const handleShown = (layer: DisplayLayer) => {
      item.props.onShown?.(layer);
      item.callback?.(layer);
    };
    const handleHide = (layer: DisplayLayer) => {
      item.leaving.push(item.props);
      item.props.onHide?.(layer);
    };
    const handleHidden = (layer: DisplayLayer) => {
      const props = item.leaving.shift() ?? item.props;
      DisplayContainer.onHiddenHandler?.(layer, props);
      props.onHidden?.(layer);
      if (!item.props.cache && layer.isGone) this.#remove(id, item);
    };
    return (
      <ErrorBoundary
        key={item.key}
        fallbackComponent={<BrokenLayer remove={() => this.#remove(id, item)} />}
      >
        <DisplayLayer
          {...item.props}
          ref={item.attach}
          onShow={handleShow}
          onShown={handleShown}
          onHide={handleHide}
          onHidden={handleHidden}
        />
      </ErrorBoundary>
    );
  }

  override render(): ReactNode {
    return (
      <div className="display-container dock">
        {[...this.#items].map(([id, item]) => this.#draw(id, item))}
      </div>
    );
  }
}
