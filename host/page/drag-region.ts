/**
 * Reports the parts of the page that move its window. The browser parses the property `app-region`
 * but doesn't apply it. Checked whenever the pointer enters another element, since only the part
 * under the pointer matters.
 */
import type { DragPart } from "@host/x11/grips";
import { host } from "./ipc-renderer";

const property = "app-region";

/** Reading the stylesheets earlier would delay what a new page shows first. */
const FIRST_LOOK = 500;

function* findSelectors(rules: Iterable<CSSRule>): Generator<string> {
  for (const rule of rules) {
    // As text, because `style` would create an object for each rule, which the browser then keeps.
    if (rule instanceof CSSStyleRule && rule.cssText.includes(property)) yield rule.selectorText;
    if (rule instanceof CSSImportRule && rule.styleSheet)
      yield* findSelectors(rule.styleSheet.cssRules);
    else if (rule instanceof CSSGroupingRule) yield* findSelectors(rule.cssRules);
  }
}

/** Cached, because some stylesheets have thousands of rules. */
const known = new WeakMap<CSSStyleSheet, readonly string[]>();

function readSheet(sheet: CSSStyleSheet): readonly string[] {
  const selectors = known.get(sheet) ?? [...findSelectors(sheet.cssRules)];
  known.set(sheet, selectors);
  return selectors;
}

function* readSheets(): Generator<string> {
  yield `[style*="${property}"]`;
  for (const sheet of document.styleSheets) {
    try {
      yield* readSheet(sheet);
    } catch {
      // Rules of a stylesheet from another origin can't be read.
    }
  }
}

function readRegion(selector: string): DragPart[] {
  const parts: DragPart[] = [];
  for (const element of document.querySelectorAll(selector)) {
    const style = getComputedStyle(element);
    const value = style.getPropertyValue(property);
    if (value === "none" || !element.checkVisibility({ visibilityProperty: true })) continue;
    // Part of a layer that is disappearing.
    if (value === "drag" && style.pointerEvents === "none") continue;
    const { left, top, right, bottom } = element.getBoundingClientRect();
    const [x, y, endX, endY] = [left, top, right, bottom].map((edge) =>
      Math.round(edge * devicePixelRatio),
    ) as [number, number, number, number];
    if (endX <= x || endY <= y) continue;
    parts.push({ isDraggable: value === "drag", x, y, width: endX - x, height: endY - y });
  }
  return parts;
}

export function followDragRegion(): void {
  let selector = "";
  let sheetCount = -1;
  let told = "[]";
  const look = () => {
    if (document.readyState !== "complete") return;
    // Lazy-loaded parts of the application add stylesheets.
    if (document.styleSheets.length !== sheetCount) {
      sheetCount = document.styleSheets.length;
      selector = [...new Set(readSheets())].join();
    }
    const region = readRegion(selector);
    const text = JSON.stringify(region);
    if (text === told) return;
    told = text;
    host.send("drag-region", region);
  };
  window.addEventListener("mouseover", look, { passive: true });
  window.addEventListener("resize", look);
  window.addEventListener("load", () => setTimeout(look, FIRST_LOOK));
}
