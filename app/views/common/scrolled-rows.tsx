import type { ReactNode } from "react";
import useGrowingCount from "@/views/common/use-growing-count";

export interface ScrolledRowsProps<Item> {
  items: readonly Item[];
  itemRender: (item: Item) => ReactNode;
  /** Number of rows that are rendered first. Should fill the visible part of the list. */
  first?: number;
}

const MORE = 100;

/** Renders only the rows of a long list up to the scroll position. */
export default function ScrolledRows<Item>({
  items,
  itemRender,
  first = MORE,
}: ScrolledRowsProps<Item>) {
  const [count, endID] = useGrowingCount(items.length, { first, more: MORE });
  return (
    <>
      {items.slice(0, count).map(itemRender)}
      {count < items.length && <div id={endID} style={{ height: 1 }} />}
    </>
  );
}
