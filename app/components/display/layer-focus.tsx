/**
 * Where the focus goes when a layer comes and goes: into its box, and back to where it was. A layer
 * opened from another one that has closed meanwhile leads back to where that one was opened.
 */
import type { FocusEvent } from "react";
import { isKeyboardInUse } from "@/components/keys";
import type DisplayLayer from "./display-layer";
import { findCover, layerAround } from "./layer-keys";

export interface Opener {
  readonly element: Element | null;
  readonly layer: DisplayLayer | null;
}

const FOCUSABLE =
  ":is(a[href], button, input, select, textarea, summary, iframe, [tabindex], [contenteditable=true]):not(:disabled, [tabindex='-1'])";
const MENU_ITEM = "[role^=menuitem]:not([aria-disabled=true])";

const focus = (element: Element | null | undefined): void => {
  if (element instanceof HTMLElement || element instanceof SVGElement)
    element.focus({ preventScroll: true });
};

/**
 * A layer that is raised above one that was opened from it: that one now leads back to where the
 * raised one was opened, or the two would lead to each other for ever.
 */
function stepOutOfWay(layer: DisplayLayer, owner: DisplayLayer | null): void {
  for (let above = owner; above; above = above.opener?.layer ?? null) {
    if (above.opener?.layer !== layer) continue;
    above.opener = layer.opener;
    return;
  }
}

export function takeFocus(layer: DisplayLayer): void {
  const box = layer.displayElement;
  const active = document.activeElement;
  if (!box || box.contains(active)) return;
  // Somebody inside a layer above has the focus: it stays there.
  const owner = layerAround(active);
  if (owner && owner !== layer && owner.zIndex > layer.zIndex && owner.isOpen) return;
  if (owner !== layer) {
    stepOutOfWay(layer, owner);
    layer.opener = { element: active, layer: owner };
  }
  const firstItem = isKeyboardInUse() ? box.querySelector(MENU_ITEM) : null;
  focus(firstItem ?? box);
}

/** Gives the focus back, unless somebody has moved it on. */
export function returnFocus(layer: DisplayLayer): void {
  const active = document.activeElement;
  const isLost = !active || active === document.body;
  if (!layer.opener || !(isLost || layer.rootElement?.contains(active))) return;
  let { opener } = layer;
  while (opener.layer && !opener.layer.isOpen && opener.layer.opener) opener = opener.layer.opener;
  if (opener.element?.isConnected) focus(opener.element);
  else focus(opener.layer?.displayElement);
}

/**
 * What lies under a dialog never takes the keyboard: words would go out unseen. A chat that opens there
 * asks for it all the same, and gets it when the dialog closes.
 */
export function holdFocus(event: globalThis.FocusEvent): void {
  const { target, relatedTarget } = event;
  const cover = target instanceof Element ? findCover() : undefined;
  if (!cover || !(target instanceof Element) || cover.rootElement?.contains(target)) return;
  const owner = layerAround(target);
  if (owner && owner.zIndex > cover.zIndex) return;
  event.stopImmediatePropagation();
  // A button of the window that somebody presses: it does its work, and that is all.
  if (!target.matches(":active")) cover.opener = { element: target, layer: owner };
  const last = relatedTarget instanceof Element ? relatedTarget : null;
  focus(cover.rootElement?.contains(last) ? last : cover.displayElement);
}

/** Stands before and after a box: Tab that would leave it goes round to its other end. */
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
