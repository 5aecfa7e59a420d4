import type { ReactNode } from "react";
import useGrowingCount from "@/views/common/use-growing-count";

export interface GrowingMembersProps {
  ids: readonly number[];
  itemRender: (id: number) => ReactNode;
}

const STEPS = { first: 100, more: 100 };

/** Rows of people. Of a group of thousands, those are drawn that somebody has scrolled to. */
export default function GrowingMembers({ ids, itemRender }: GrowingMembersProps) {
  const [count, endID] = useGrowingCount(ids.length, STEPS);
  return (
    <>
      {ids.slice(0, count).map(itemRender)}
      {count < ids.length && <div id={endID} className="app-members-end" />}
    </>
  );
}
