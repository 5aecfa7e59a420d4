import { useCallback } from "react";
import useNotices from "@/components/hooks/use-notices";
import type { DataStore } from "@/core/db/datastore";

/**
 * Rerenders the component with each change of a store's record, as `useNotices` does. Without a key
 * it does nothing.
 */
export default function useRecordNotices<
  Item extends object,
  Key extends string | number,
  Raw extends object,
>(store: DataStore<Item, Key, Raw>, key: Key | undefined): number {
  const subscribe = useCallback(
    (notify: () => void) => {
      if (key === undefined) return () => {};
      const id = store.subscribe(key, notify);
      return () => {
        store.unsubscribe(id);
      };
    },
    [store, key],
  );
  return useNotices(store, subscribe);
}
