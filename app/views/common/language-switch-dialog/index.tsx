import { showModal } from "@/components/modal";
import { registerCommand } from "@/core/commander";
import LanguageSwitcher from "./language-switcher";

type ShowModal = typeof showModal;

export const showLanguageSwitchDialog = (
  callback?: Parameters<ShowModal>[1],
): ReturnType<ShowModal> =>
  showModal(
    { id: "app-language-switch-dialog", actions: false, content: <LanguageSwitcher /> },
    callback,
  );

declare module "@/core/commander" {
  interface CommandMap {
    showLanguageSwitchDialog: [];
  }
}

registerCommand("showLanguageSwitchDialog", () => void showLanguageSwitchDialog(), null, {
  apiLevel: 4,
});

export default { show: showLanguageSwitchDialog };
