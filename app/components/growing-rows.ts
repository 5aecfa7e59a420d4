import type { ReactNode } from "react";

/**
 * Draws the first rows of a long list and keeps them: asked for more, it draws only those that are
 * new. Who draws for another reason than "more" begins with a new one.
 */
export function growingRows(draw: (index: number) => ReactNode): (count: number) => ReactNode[] {
  const drawn: ReactNode[] = [];
  return (count) => {
    while (drawn.length < count) drawn.push(draw(drawn.length));
    return drawn.slice(0, count);
  };
}
