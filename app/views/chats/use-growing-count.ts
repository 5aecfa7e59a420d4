import { useEffect, useState } from "react";
import useUid from "@/components/hooks/use-uid";

const FIRST_ROWS = 10;
const MORE_ROWS = 5;

/**
 * How many rows of a long list are drawn: more as soon as its end comes into view.
 *
 * @returns the number, and the id for an element behind the last row
 */
export default function useGrowingCount(total: number): readonly [count: number, endID: string] {
  const [count, setCount] = useState(FIRST_ROWS);
  const endID = `menu-recent-${useUid()}-end`;
  useEffect(() => {
    const end = document.getElementById(endID);
    if (!end || count >= total) return undefined;
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) {
        setCount(Math.min(total, count + MORE_ROWS));
      }
    });
    observer.observe(end);
    return () => observer.disconnect();
  }, [endID, count, total]);
  return [count, endID];
}
