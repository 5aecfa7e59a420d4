/**
 * On a page that people have zoomed, styles and heights count in the page's own pixels, while the
 * browser tells places, the pointer's too, as the eye sees them.
 */
export const getPageZoom = (): number => document.documentElement.currentCSSZoom;

/** Where an element is, in the page's own pixels. */
export function boundsOf(element: Element): DOMRect {
  const { x, y, width, height } = element.getBoundingClientRect();
  const zoom = getPageZoom();
  return new DOMRect(x / zoom, y / zoom, width / zoom, height / zoom);
}
