import { useEffect, useState } from "react";
import useUid from "@/components/hooks/use-uid";

export interface GrowingSteps {
  readonly first: number;
  readonly more: number;
}

const CHAT_ROWS: GrowingSteps = { first: 10, more: 5 };

/**
 * Number of rendered rows in a long list. It grows when the end of the list comes into view.
 *
 * @returns the number and the id for an element after the last row
 */
export default function useGrowingCount(
  total: number,
  { first, more }: GrowingSteps = CHAT_ROWS,
): readonly [count: number, endID: string] {
  const [count, setCount] = useState(first);
  const endID = `menu-recent-${useUid()}-end`;
  useEffect(() => {
    const end = document.getElementById(endID);
    if (!end || count >= total) return undefined;
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) {
        setCount(Math.min(total, count + more));
      }
    });
    observer.observe(end);
    return () => observer.disconnect();
  }, [endID, count, total, more]);
  return [count, endID];
}
