import { useEffect, useState } from "react";
import useForceUpdate from "@/components/hooks/use-force-update";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { UserConfig } from "@/core/profile/user-config";
import type { DefaultUserConfig, SettingKey } from "@/core/profile/user-default-config";

/** Returns one of the user's settings. Updated when it changes. */
export function useUserConfig<Key extends keyof DefaultUserConfig>(
  key: Key,
): DefaultUserConfig[Key];
export function useUserConfig(key: SettingKey): unknown;
export function useUserConfig(key: SettingKey): unknown {
  const [held, setHeld] = useState(() => ({ key, value: chathistoryAPI.getUserConfig(key) }));
  useEffect(() => {
    const update = (): void => setHeld({ key, value: chathistoryAPI.getUserConfig(key) });
    setHeld((last) =>
      last.key === key ? last : { key, value: chathistoryAPI.getUserConfig(key) },
    );
    const ids = [
      chathistoryAPI.onUserConfigChange((changes) => {
        if (changes[key] !== undefined) update();
      }),
      chathistoryAPI.onSwapUser(update),
    ];
    return () => chathistoryAPI.events.off(...ids);
  }, [key]);
  return held.key === key ? held.value : chathistoryAPI.getUserConfig(key);
}

/**
 * Returns all settings. The record is changed in place; the component renders again after each
 * change.
 */
export function useAllUserConfig(): UserConfig | undefined {
  const { forceUpdate } = useForceUpdate();
  useEffect(() => {
    const ids = [
      chathistoryAPI.onUserConfigChange(forceUpdate),
      chathistoryAPI.onSwapUser(forceUpdate),
    ];
    return () => chathistoryAPI.events.off(...ids);
  }, [forceUpdate]);
  return chathistoryAPI.getCurrentUser()?.config;
}

export default useUserConfig;
