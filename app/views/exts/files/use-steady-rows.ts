import { type RefObject, useCallback, useRef } from "react";

interface Place {
  readonly row: HTMLElement;
  readonly top: number;
}

/**
 * Keeps the rows in view where they are while others are added or removed above them. The browser
 * itself only does so for lists that aren't at their top.
 *
 * @returns functions to call before and after the rows change
 */
export default function useSteadyRows(
  box: RefObject<HTMLElement | null>,
  rows: string,
): readonly [remember: () => void, restore: () => void] {
  const places = useRef<readonly Place[]>([]);
  const remember = useCallback(() => {
    const { scrollTop = 0, clientHeight = 0 } = box.current ?? {};
    places.current = [...(box.current?.querySelectorAll<HTMLElement>(rows) ?? [])]
      .map((row) => ({ row, top: row.offsetTop }))
      .filter(
        ({ row, top }) => top + row.offsetHeight > scrollTop && top < scrollTop + clientHeight,
      );
  }, [box, rows]);
  const restore = useCallback(() => {
    // The first ones may have been removed.
    const kept = places.current.find(({ row }) => box.current?.contains(row));
    places.current = [];
    if (box.current && kept) box.current.scrollTop += kept.row.offsetTop - kept.top;
  }, [box]);
  return [remember, restore];
}
