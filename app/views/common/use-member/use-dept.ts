import { useCallback, useSyncExternalStore } from "react";
import { type Dept, deptsStore } from "@/core/members/depts-store";

type DeptID = number | string | null | undefined;

const isGiven = (id: DeptID): id is number | string => id !== null && id !== undefined && id !== "";

export default function useDept(id: DeptID): Dept | null {
  const subscribe = useCallback(
    (listener: () => void) => {
      if (!isGiven(id)) return () => {};
      const subscription = deptsStore.subscribeDeptChange(id, listener);
      return () => {
        deptsStore.unsubscribe(subscription);
      };
    },
    [id],
  );
  return useSyncExternalStore(subscribe, () => (isGiven(id) && deptsStore.getDept(id)) || null);
}
