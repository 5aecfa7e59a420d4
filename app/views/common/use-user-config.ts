import { useEffect, useState } from "react";
import useForceUpdate from "@/components/hooks/use-force-update";
import { events } from "@/core/events";
import { getAllUserConfig, getUserConfig, onSwapUser, onUserConfigChange } from "@/core/profile";
import type { UserConfig } from "@/core/profile/user-config";
import type { DefaultUserConfig } from "@/core/profile/user-default-config";

/** Returns one of the user's settings. Updated when it changes. */
export function useUserConfig<Key extends keyof DefaultUserConfig>(
  key: Key,
): DefaultUserConfig[Key];
export function useUserConfig(key: string): unknown;
export function useUserConfig(key: string): unknown {
  const [held, setHeld] = useState(() => ({ key, value: getUserConfig(key) }));
  useEffect(() => {
    const update = (): void => setHeld({ key, value: getUserConfig(key) });
    setHeld((last) => (last.key === key ? last : { key, value: getUserConfig(key) }));
    const ids = [
      onUserConfigChange((changes) => {
        if (changes[key] !== undefined) update();
      }),
      onSwapUser(update),
    ];
    return () => events.off(...ids);
  }, [key]);
  return held.key === key ? held.value : getUserConfig(key);
}

/**
 * Returns all settings. The record is changed in place; the component renders again after each
 * change.
 */
export function useAllUserConfig(): UserConfig | undefined {
  const { forceUpdate } = useForceUpdate();
  useEffect(() => {
    const ids = [onUserConfigChange(forceUpdate), onSwapUser(forceUpdate)];
    return () => events.off(...ids);
  }, [forceUpdate]);
  return getAllUserConfig();
}

export default useUserConfig;
