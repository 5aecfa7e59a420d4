import { useEffect, useState } from "react";
import { type Dept, deptsStore } from "@/core/members/depts-store";
import useReconnect from "@/views/common/use-reconnect";

/** Returns the department tree. Undefined while it is loading. */
export default function useDeptsTree(): readonly Dept[] | undefined {
  const [depts, setDepts] = useState<readonly Dept[]>();
  const isLoading = depts === undefined;
  useEffect(() => {
    if (!isLoading) return undefined;
    let isShown = true;
    deptsStore
      .fetchDeptsTree()
      .catch((error: unknown) => console.warn("The departments can't be loaded.", error))
      .then((tree) => isShown && setDepts(tree ?? []));
    return () => {
      isShown = false;
    };
  }, [isLoading]);
  useReconnect(depts?.length === 0, () => setDepts(undefined));
  return depts;
}
