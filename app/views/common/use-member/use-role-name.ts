import { useCallback, useSyncExternalStore } from "react";
import { deptsStore } from "@/core/members/depts-store";

export default function useRoleName(code: string | null | undefined): string | null {
  const subscribe = useCallback(
    (listener: () => void) => {
      if (!code) return () => {};
      const subscription = deptsStore.subscribeRoleChange(code, listener);
      return () => {
        deptsStore.unsubscribe(subscription);
      };
    },
    [code],
  );
  return useSyncExternalStore(subscribe, () => (code && deptsStore.getRoleName(code)) || null);
}
