import { useEffect } from "react";
import { disableGlobalShortcut, enableGlobalShortcut } from "@/core/ui/shortcut";

/** While a view is shown in which people type hotkeys, these run nothing. */
export default function useShortcutsOff(): void {
  useEffect(() => {
    disableGlobalShortcut();
    return enableGlobalShortcut;
  }, []);
}
