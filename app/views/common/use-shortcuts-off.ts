import { useEffect } from "react";
import { disableGlobalShortcut, enableGlobalShortcut } from "@/core/ui/shortcut";

/** Disables global shortcuts while the component is mounted, so that the user can type hotkeys. */
export default function useShortcutsOff(): void {
  useEffect(() => {
    disableGlobalShortcut();
    return enableGlobalShortcut;
  }, []);
}
