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
    const { [ZOOM_FACTOR]: zoomFactor, ...values } = form.current?.getSettings() ?? {};
    config.set(findChanges(settings, values));
    rememberLocalConfig(ZOOM_FACTOR, zoomFactor);
    applyZoomFactor(zoomFactor);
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
