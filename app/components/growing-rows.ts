import type { ReactNode } from "react";

/**
 * Caches the rows of a growing list, so that only new ones are rendered. Create a new one if the
 * rows change.
 */
export function growingRows(draw: (index: number) => ReactNode): (count: number) => ReactNode[] {
  const drawn: ReactNode[] = [];
  return (count) => {
    while (drawn.length < count) drawn.push(draw(drawn.length));
    return drawn.slice(0, count);
  };
}
