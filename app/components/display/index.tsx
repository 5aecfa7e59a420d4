/**
 * Everything that a page shows above its view (dialogs, toasts, menus, popovers) is a layer of the
 * one registry that this module puts on the page.
 */
import type { CSSProperties } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import DisplayContainer, { type LayerId } from "./display-container";
import type DisplayLayer from "./display-layer";
import type { DisplayLayerProps, LayerCallback } from "./layer-props";

export { default as ClickOutsideWrapper } from "./click-outside-wrapper";
export { default as DisplayLayer } from "./display-layer";
export type {
  DisplayLayerProps,
  LayerAction,
  LayerCallback,
  LayerContent,
} from "./layer-props";
export { DisplayContainer };

let registry: DisplayContainer | null = null;

function mountRegistry(): void {
  let holder = document.getElementById("display-container");
  if (!holder) {
    holder = document.createElement("div");
    holder.id = "display-container";
    holder.className = "affix";
    document.body.append(holder);
  }
  const root = createRoot(holder, {
    // Content that fails while it goes takes all layers along; dialogs and menus must still open.
    onUncaughtError(error) {
      console.error("The layers of the page have failed.", error);
      render();
    },
  });
  const render = (): void =>
    root.render(
      <DisplayContainer
        ref={(container) => {
          registry = container;
        }}
      />,
    );
  // At once, so that nothing shown right after loading is lost.
  flushSync(render);
}

export const displayShow = (
  props: DisplayLayerProps,
  callback?: LayerCallback | null,
): DisplayLayer | null | undefined => registry?.show(props, callback);

/** Without an id: the layer that was shown last. */
export const displayHide = (
  id?: LayerId,
  callback?: ((found?: false) => void) | null,
  remove: boolean | "auto" = "auto",
): DisplayLayer | null | undefined => registry?.hide(id, callback, remove);

export const displayRemove = (
  id?: LayerId,
  callback?: ((found?: false) => void) | null,
): DisplayLayer | null | undefined => registry?.remove(id, callback);

export const displayGetRef = (id: LayerId): DisplayLayer | null | undefined =>
  registry?.getItem(id)?.ref;

export const displaySetStyle = (
  id: LayerId,
  style: CSSProperties | null,
  callback?: () => void,
): DisplayLayer | null | undefined => registry?.setStyle(id, style, callback);

const Display = {
  show: displayShow,
  hide: displayHide,
  remove: displayRemove,
  getRef: displayGetRef,
  setStyle: displaySetStyle,
};
export default Display;

// Modules that only may show a layer are also loaded without a page, in unit tests.
if (typeof document !== "undefined") mountRegistry();
