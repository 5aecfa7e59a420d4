import type { ReactNode } from "react";
import useGrowingCount from "@/views/common/use-growing-count";

export interface ScrolledRowsProps<Item> {
  items: readonly Item[];
  itemRender: (item: Item) => ReactNode;
}

const STEPS = { first: 100, more: 100 };

/** Rows of a list that can be thousands long. Those are drawn that somebody has scrolled to. */
export default function ScrolledRows<Item>({ items, itemRender }: ScrolledRowsProps<Item>) {
  const [count, endID] = useGrowingCount(items.length, STEPS);
  return (
    <>
      {items.slice(0, count).map(itemRender)}
      {count < items.length && <div id={endID} style={{ height: 1 }} />}
    </>
  );
}
