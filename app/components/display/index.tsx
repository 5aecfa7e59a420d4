/** Manages all layers above the page's view: dialogs, toasts, menus and popovers. */
import type { CSSProperties } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { ReplaceableViews } from "@/components/replaceable";
import { ListenerSet } from "@/utils/listener-set";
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
    // If a layer fails while it is removed, React unmounts all of them. Mount them again, so that
    // new layers can be shown.
    onUncaughtError(error) {
      console.error("The layers of the page have crashed and are mounted again.", error);
      render();
    },
  });
  const render = (): void =>
    root.render(
      <ReplaceableViews>
        <DisplayContainer
          ref={(container) => {
            registry = container;
          }}
        />
      </ReplaceableViews>,
    );
  // Synchronously, because a layer may be shown directly after loading.
  flushSync(render);
}

const listeners = new ListenerSet<[props: DisplayLayerProps]>();

/** Calls the listener whenever a layer is about to be shown. */
export const onDisplayShow = (listener: (props: DisplayLayerProps) => unknown) =>
  listeners.add(listener);

export function displayShow(
  props: DisplayLayerProps,
  callback?: LayerCallback | null,
): DisplayLayer | null | undefined {
  listeners.call(props);
  return registry?.show(props, callback);
}

/** Hides a layer by its id, or the one that was shown last. */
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

// Unit tests import this module without a document.
if (typeof document !== "undefined") mountRegistry();
