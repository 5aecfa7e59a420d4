/**
 * Zoom factor of the page. Styles use unzoomed pixels, while the browser reports positions in
 * zoomed ones.
 */
export const getPageZoom = (): number => document.documentElement.currentCSSZoom;

/** Returns an element's position in unzoomed pixels. */
export function boundsOf(element: Element): DOMRect {
  const { x, y, width, height } = element.getBoundingClientRect();
  const zoom = getPageZoom();
  return new DOMRect(x / zoom, y / zoom, width / zoom, height / zoom);
}
