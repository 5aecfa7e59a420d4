import { createRef } from "react";
import type { LayerCallback } from "@/components/display";
import { showModal } from "@/components/modal";
import { confirmWith } from "@/components/modal/actions";
import { lang } from "@/core/lang";
import { getLocalConfig, rememberLocalConfig } from "@/core/local-config";
import { getAllUserConfig } from "@/core/profile";
import { applyZoomFactor } from "@/core/ui/window-presence";
import { findChanges, ZOOM_FACTOR } from "./setting-values";
import UserSetting, { type UserSettingHandle } from "./user-setting";

/** Shows the user's settings. Saved changes apply immediately, also on the user's other devices. */
export function showUserSettingDialog(
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> {
  const config = getAllUserConfig();
  if (!config) return undefined;
  const settings = config.plain();
  const localSettings = { [ZOOM_FACTOR]: getLocalConfig(ZOOM_FACTOR) };
  const form = createRef<UserSettingHandle>();
  const save = (): void => {
    const values = form.current?.getSettings() ?? {};
    const changes = findChanges({ ...settings, ...localSettings }, values);
    const { [ZOOM_FACTOR]: zoomFactor, ...others } = changes;
    config.set(others);
    if (zoomFactor !== undefined) rememberLocalConfig(ZOOM_FACTOR, zoomFactor);
    // Another window may have changed the saved value.
    applyZoomFactor();
  };
  return showModal(
    {
      id: "app-user-setting-dialog",
      className: "app-user-setting-dialog",
      title: lang.string("common.setting"),
      modal: true,
      actions: confirmWith(lang.string("common.save")),
      onSubmit: save,
      content: <UserSetting ref={form} settings={settings} localSettings={localSettings} />,
    },
    callback,
  );
}

export default { show: showUserSettingDialog };
