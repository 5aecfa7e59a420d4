/**
 * Zoom factor of the page. Styles use unzoomed pixels, while the browser reports positions in
 * zoomed ones.
 */
export const getPageZoom = (): number => document.documentElement.currentCSSZoom;

/** Returns a window's size that shows `size` unzoomed pixels, but isn't larger than the screen. */
export const zoomWindowSize = (size: number, room: number, zoom = getPageZoom()): number =>
  Math.max(size, Math.min(Math.ceil(size * zoom), room));

type Bounds = Readonly<Pick<DOMRect, "left" | "top" | "width" | "height">>;

/** Converts bounds that the browser has measured to unzoomed pixels. */
export function unzoom({ left, top, width, height }: Bounds): DOMRect {
  const zoom = getPageZoom();
  return new DOMRect(left / zoom, top / zoom, width / zoom, height / zoom);
}

/** Returns an element's position in unzoomed pixels. */
export const boundsOf = (element: Element): DOMRect => unzoom(element.getBoundingClientRect());
