/** Tracks the open layers and finds the one that handles a released key. */
import { releaseOf } from "@/components/keys";
import type DisplayLayer from "./display-layer";

export interface LayerRelease {
  readonly event: KeyboardEvent;
  readonly pressedAt: number;
  /** The only layer that handles Enter. */
  readonly topmost: DisplayLayer | undefined;
}

const layers = new Set<DisplayLayer>();

function handleKeyUp(event: KeyboardEvent): void {
  const release = releaseOf(event);
  if (!release || release.used) return;
  const all = [...layers];
  const [topmost] = all.filter((layer) => layer.claimsKeys).sort((a, b) => b.zIndex - a.zIndex);
  for (const layer of all) layer.handleKeyRelease({ event, pressedAt: release.pressedAt, topmost });
}

export function addLayer(layer: DisplayLayer): void {
  if (layers.size === 0) window.addEventListener("keyup", handleKeyUp);
  layers.add(layer);
}

export function removeLayer(layer: DisplayLayer): void {
  layers.delete(layer);
  if (layers.size === 0) window.removeEventListener("keyup", handleKeyUp);
}

export function layerAround(element: Element | null): DisplayLayer | null {
  for (const layer of layers) if (layer.rootElement?.contains(element)) return layer;
  return null;
}

/** Returns the topmost layer that blocks the window. */
export function findCover(): DisplayLayer | undefined {
  let cover: DisplayLayer | undefined;
  for (const layer of layers) {
    if (layer.isCover && !(cover && cover.zIndex > layer.zIndex)) cover = layer;
  }
  return cover;
}
