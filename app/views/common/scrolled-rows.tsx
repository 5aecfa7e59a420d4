import type { ReactNode } from "react";
import useGrowingCount from "@/views/common/use-growing-count";

export interface ScrolledRowsProps<Item> {
  items: readonly Item[];
  itemRender: (item: Item) => ReactNode;
  /** Rows that are drawn at once, as many as the list can show. */
  first?: number;
}

const MORE = 100;

/** Rows of a list that can be thousands long. Those are drawn that somebody has scrolled to. */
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
