/** Updates the style of a view by its id. Views are embedded web pages and layers. */
import type { CSSProperties } from "react";
import { DisplayContainer, type DisplayLayer } from "@/components/display";
import { type CommandContext, executeCommand, registerCommand } from "@/core/commander";
import { type EventSubscriptionId, events } from "@/core/events";
import { isRecord } from "@/utils/is-record";

declare module "@/core/commander" {
  interface CommandMap {
    /** The style can be JSON. Without it, the option `style` is used. */
    updateViewStyle: [id: string, style?: object | string | null];
  }
}

declare module "@/core/events" {
  interface EventMap {
    [name: `app.updateViewStyle.${string}`]: [style: CSSProperties | null, options: unknown];
  }
}

const eventOf = (id: string) => `app.updateViewStyle.${id}` as const;

const withUnit = (style: object): object =>
  Object.fromEntries(
    Object.entries(style).map(([name, value]) => {
      const isLength = typeof value === "number" && (name === "width" || name === "height");
      return [name, isLength ? `${value}px` : value];
    }),
  );

function readStyle(given: unknown, options: unknown): CSSProperties | null {
  const isMissing = given === undefined || given === options;
  const style = isMissing && isRecord(options) && "style" in options ? options.style : given;
  const parsed: unknown = typeof style === "string" && style !== "" ? JSON.parse(style) : style;
  return isRecord(parsed) ? withUnit(parsed) : null;
}

function updateViewStyle({ options }: CommandContext, id: string, style?: unknown): void {
  if (id) events.emit(eventOf(id), readStyle(style, options), options);
}

registerCommand("updateViewStyle", updateViewStyle, null, { apiLevel: 6 });

export const requestUpdateViewStyle = (id: string, style: CSSProperties | null): Promise<unknown> =>
  executeCommand("updateViewStyle", id, style);

export const onUpdateViewStyle = (
  id: string,
  listener: (style: CSSProperties | null, options: unknown) => unknown,
): EventSubscriptionId => events.on(eventOf(id), listener);

const subscriptions = new WeakMap<DisplayLayer, EventSubscriptionId>();

function stopFollowing(layer: DisplayLayer): void {
  events.off(subscriptions.get(layer));
  subscriptions.delete(layer);
}

/** Lets layers with the option `listenUpdateStyle` follow style updates while they are shown. */
export function initUpdateView(): void {
  DisplayContainer.onShownHandler = (layer, { listenUpdateStyle }) => {
    stopFollowing(layer);
    if (!listenUpdateStyle) return;
    subscriptions.set(
      layer,
      onUpdateViewStyle(layer.id, (style) => layer.setStyle(style)),
    );
  };
  // The layer can have been shown again during the animation.
  DisplayContainer.onHiddenHandler = (layer) => {
    if (!layer.isOpen) stopFollowing(layer);
  };
}
