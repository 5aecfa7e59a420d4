/** The user's system-wide shortcuts. */
import { executeCommandLine } from "@/core/commander";
import { getCurrentUser } from "@/core/profile";
import platform from "@/platform";
import { toAccelerator } from "@/utils/shortcut";

/** True while the user is editing a shortcut in a field. */
let isSkipping = false;
let registered: readonly string[] = [];

export const isGlobalShortcutAvailable = (): boolean =>
  platform.has("shortcut.registerGlobalShortcut");

function press(name: string): void {
  if (isSkipping) console.log(`Global shortcut command '${name}' skipped.`);
  else executeCommandLine(`shortcut.${name}`).catch(console.warn);
}

/** Registers the shortcuts of the user's settings if the user is online. */
export function registerShortcut(): void {
  const user = getCurrentUser();
  if (isSkipping || !user?.isOnline || !isGlobalShortcutAvailable()) return;
  const hotkeys = user.config.globalHotkeys;
  registered = Object.keys(hotkeys);
  for (const [name, hotkey] of Object.entries(hotkeys)) {
    platform
      .call("shortcut.registerGlobalShortcut", name, toAccelerator(hotkey), () => press(name))
      .catch(console.warn);
  }
}

export function unregisterGlobalShortcut(): void {
  const names = registered;
  registered = [];
  for (const name of names) {
    platform.call("shortcut.unregisterGlobalShortcut", name).catch(console.warn);
  }
}

export function disableGlobalShortcut(skip = true): void {
  isSkipping = skip;
  unregisterGlobalShortcut();
}

export function enableGlobalShortcut(): void {
  isSkipping = false;
  registerShortcut();
}
