/**
 * Moves the focus into a layer when it opens, and back when it closes. If the layer was opened from
 * another one that is closed too, the focus returns to that one's opener.
 */
import type { FocusEvent } from "react";
import { isKeyboardInUse } from "@/components/keys";
import type DisplayLayer from "./display-layer";
import { findCover, layerAround } from "./layer-keys";

export interface Opener {
  readonly element: Element | null;
  readonly layer: DisplayLayer | null;
  /** Whether the focus was visible on the element. */
  readonly hadRing: boolean;
}

const FOCUSABLE =
  ":is(a[href], button, input, select, textarea, summary, iframe, [tabindex], [contenteditable=true]):not(:disabled, [tabindex='-1'])";
const MENU_ITEM = "[role^=menuitem]:not([aria-disabled=true])";

const focus = (element: Element | null | undefined, options?: FocusOptions): void => {
  if (element instanceof HTMLElement || element instanceof SVGElement)
    element.focus({ preventScroll: true, ...options });
};

/**
 * Remembers where the focus returns to. Layers can be raised above those that were opened from them,
 * so this prevents them from returning the focus to one another for ever.
 */
function setOpener(layer: DisplayLayer, element: Element | null): void {
  const owner = layerAround(element);
  for (let above = owner; above; above = above.opener?.layer ?? null) {
    if (above.opener?.layer !== layer) continue;
    above.opener = layer.opener;
    break;
  }
  const hadRing = isKeyboardInUse() || element?.matches(":focus-visible") === true;
  layer.opener = { element, layer: owner, hadRing };
}

export function takeFocus(layer: DisplayLayer): void {
  const box = layer.displayElement;
  const active = document.activeElement;
  if (!box || box.contains(active)) return;
  // Keep the focus if a higher layer has it.
  const owner = layerAround(active);
  if (owner && owner !== layer && owner.zIndex > layer.zIndex && owner.isOpen) return;
  if (owner !== layer) setOpener(layer, active);
  const focusVisible = isKeyboardInUse();
  const firstItem = focusVisible ? box.querySelector(MENU_ITEM) : null;
  if (firstItem) focus(firstItem);
  else box.focus({ preventScroll: true, focusVisible });
}

/**
 * Remembers from where the user has moved the focus into a layer that doesn't take it by itself, such
 * as a toast.
 */
export function handleEntry(layer: DisplayLayer, { relatedTarget }: FocusEvent): void {
  if (!relatedTarget || layer.rootElement?.contains(relatedTarget)) return;
  setOpener(layer, relatedTarget);
}

/** Returns the focus, unless it was moved in the meantime. */
export function returnFocus(layer: DisplayLayer): void {
  const active = document.activeElement;
  const isLost = !active || active === document.body;
  if (!layer.opener || !(isLost || layer.rootElement?.contains(active))) return;
  let { opener } = layer;
  while (opener.layer && !opener.layer.isOpen && opener.layer.opener) opener = opener.layer.opener;
  // After Escape, the browser would draw a ring around what was only clicked.
  const options = opener.hadRing ? {} : { focusVisible: false };
  if (opener.element?.isConnected) focus(opener.element, options);
  else focus(opener.layer?.displayElement);
}

/**
 * Prevents elements below a dialog from taking the focus, because users would type into them
 * unnoticed. If a chat below requests the focus, it receives it when the dialog closes.
 */
export function holdFocus(event: globalThis.FocusEvent): void {
  const { target, relatedTarget } = event;
  const cover = target instanceof Element ? findCover() : undefined;
  if (!cover || !(target instanceof Element) || cover.rootElement?.contains(target)) return;
  const owner = layerAround(target);
  if (owner && owner.zIndex > cover.zIndex) return;
  event.stopImmediatePropagation();
  // Clicked buttons still work, but don't receive the focus later.
  if (!target.matches(":active")) setOpener(cover, target);
  const last = relatedTarget instanceof Element ? relatedTarget : null;
  focus(cover.rootElement?.contains(last) ? last : cover.displayElement);
}

/** Placed before and after a layer's box, so that Tab stays within it. */
export function FocusGuard({ side }: { side: "start" | "end" }) {
  const goRound = ({ currentTarget }: FocusEvent<HTMLElement>) => {
    const box = currentTarget.parentElement?.querySelector<HTMLElement>(":scope > .display");
    const stops = [...(box?.querySelectorAll(FOCUSABLE) ?? [])].filter((stop) =>
      stop.checkVisibility(),
    );
    focus((side === "start" ? stops.at(-1) : stops[0]) ?? box);
  };
  // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/noNoninteractiveTabindex: it passes the focus on
  return <span className="display-focus-guard" tabIndex={0} onFocus={goRound} />;
}
