/** Registers global keyboard shortcuts. */
import type { XConnection } from "./connection";
import type { Tell } from "./news";

export interface KeyCombination {
  /** Keysym of the key. */
  symbol: number;
  modifiers: Modifier[];
}

const masks = { shift: 1, control: 4, alt: 8, super: 64 } as const;
export type Modifier = keyof typeof masks;

/**
 * The server treats Caps Lock and Num Lock as modifiers, so each combination is grabbed separately.
 */
const lockStates = [0, 2, 16, 2 | 16];
const modifierKeys = Object.values(masks).reduce((sum, mask) => sum | mask, 0);
const asynchronous = 1;

export function createShortcutOperations(x: XConnection, tell: Tell) {
  const { client, display, root } = x;
  const registered = new Map<string, { combination: KeyCombination; keycode: number }>();

  const maskOf = ({ modifiers }: KeyCombination) =>
    modifiers.reduce((sum, modifier) => sum | masks[modifier], 0);

  /** Prefers a key that produces the symbol without Shift. */
  async function findKey(symbol: number): Promise<number | null> {
    const { min_keycode: first, max_keycode: last } = display;
    const keys = await x.ask<number[][]>("GetKeyboardMapping", first, last - first + 1);
    for (const column of [0, 1]) {
      const index = keys.findIndex((symbols) => symbols[column] === symbol);
      if (index >= 0) return first + index;
    }
    return null;
  }

  function release(keycode: number, mask: number) {
    for (const locks of lockStates) client.UngrabKey(root, keycode, mask | locks);
  }

  async function grab(keycode: number, mask: number): Promise<boolean> {
    const grabs = await Promise.allSettled(
      lockStates.map((locks) =>
        x.ask("GrabKey", root, 0, mask | locks, keycode, asynchronous, asynchronous),
      ),
    );
    if (grabs.every(({ status }) => status === "fulfilled")) return true;
    release(keycode, mask);
    return false;
  }

  /** After a change of the keyboard layout, the symbol can be on another key. */
  async function grabAgain() {
    for (const [name, { combination, keycode }] of registered) {
      const next = await findKey(combination.symbol);
      if (next === null || next === keycode) continue;
      release(keycode, maskOf(combination));
      if (await grab(next, maskOf(combination)))
        registered.set(name, { combination, keycode: next });
    }
  }

  x.onEvent(({ name, keycode, buttons }) => {
    if (name === "MappingNotify") grabAgain().catch((error) => console.error(error));
    if (name !== "KeyPress") return;
    for (const [shortcut, { combination, keycode: own }] of registered)
      if (own === keycode && maskOf(combination) === (buttons & modifierKeys))
        tell("shortcut", shortcut);
  });

  return {
    /** Returns false if there is no such key or another program has grabbed the combination. */
    registerShortcut: async (name: string, combination: KeyCombination): Promise<boolean> => {
      const keycode = await findKey(combination.symbol);
      if (keycode === null || !(await grab(keycode, maskOf(combination)))) return false;
      registered.set(name, { combination, keycode });
      return true;
    },

    unregisterShortcut: (name: string): void => {
      const known = registered.get(name);
      if (!known) return;
      registered.delete(name);
      release(known.keycode, maskOf(known.combination));
    },
  };
}
