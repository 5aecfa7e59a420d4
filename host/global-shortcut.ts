/** The `globalShortcut` module. */
import type * as Electron from "electron";
import { parseAccelerator } from "./accelerator";
import { x11 } from "./x11/client";
import type { KeyCombination } from "./x11/shortcuts";

const callbacks = new Map<string, () => void>();

x11.on("shortcut", (name) => callbacks.get(name)?.());

function parse(accelerator: string): { combination: KeyCombination; name: string } {
  const combination = parseAccelerator(accelerator);
  if (!combination) throw new TypeError(`"${accelerator}" is no key combination.`);
  // Normalised, because the same keys can be written in several ways.
  return { combination, name: JSON.stringify(combination) };
}

export const globalShortcut = {
  /** Returns false when the keys are already registered, here or by another program. */
  register: (accelerator: string, callback: () => void): boolean => {
    const { combination, name } = parse(accelerator);
    if (callbacks.has(name) || !x11.callSync("registerShortcut", name, combination)) return false;
    callbacks.set(name, callback);
    return true;
  },
  unregister: (accelerator: string): void => {
    const { name } = parse(accelerator);
    if (callbacks.delete(name)) x11.callSync("unregisterShortcut", name);
  },
  isRegistered: (accelerator: string): boolean => callbacks.has(parse(accelerator).name),
  unregisterAll: (): void => {
    for (const name of callbacks.keys()) x11.callSync("unregisterShortcut", name);
    callbacks.clear();
  },
} satisfies Pick<
  Electron.GlobalShortcut,
  "isRegistered" | "register" | "unregister" | "unregisterAll"
>;
