/** Parses accelerators in Electron's notation, such as "CommandOrControl+Shift+A". */
import type { KeyCombination, Modifier } from "./x11/shortcuts";

/**
 * Keys are in lower case because the accelerator is lowered before the lookup.
 */
const modifiers: Record<string, Modifier> = {
  command: "super",
  cmd: "super",
  super: "super",
  meta: "super",
  control: "control",
  ctrl: "control",
  commandorcontrol: "control",
  cmdorctrl: "control",
  alt: "alt",
  option: "alt",
  altgr: "alt",
  shift: "shift",
};

/** Keysyms of keys that aren't characters. */
const symbols: Record<string, number> = {
  space: 0x20,
  plus: 0x2b,
  backspace: 0xff08,
  tab: 0xff09,
  return: 0xff0d,
  enter: 0xff0d,
  scrolllock: 0xff14,
  escape: 0xff1b,
  esc: 0xff1b,
  home: 0xff50,
  left: 0xff51,
  up: 0xff52,
  right: 0xff53,
  down: 0xff54,
  pageup: 0xff55,
  pagedown: 0xff56,
  end: 0xff57,
  printscreen: 0xff61,
  insert: 0xff63,
  numlock: 0xff7f,
  nummult: 0xffaa,
  numadd: 0xffab,
  numsub: 0xffad,
  numdec: 0xffae,
  numdiv: 0xffaf,
  capslock: 0xffe5,
  delete: 0xffff,
  volumedown: 0x1008ff11,
  volumemute: 0x1008ff12,
  volumeup: 0x1008ff13,
  mediaplaypause: 0x1008ff14,
  mediastop: 0x1008ff15,
  mediaprevioustrack: 0x1008ff16,
  medianexttrack: 0x1008ff17,
};
/**
 * F1, with the others following in sequence: "f12" gives 0xffbe + 12 - 1 = 0xffc9.
 */
const firstFunctionKey = 0xffbe;
const firstPadDigit = 0xffb0;

function findSymbol(key: string): number | null {
  // A printable ASCII character is its own keysym, so "a" gives 0x61.
  if (/^[!-~]$/.test(key)) return key.charCodeAt(0);
  // Without a match this is NaN, which is falsy like 0.
  const functionKey = Number(/^f([1-9]|1\d|2[0-4])$/.exec(key)?.[1]);
  if (functionKey) return firstFunctionKey + functionKey - 1;
  const padDigit = /^num(\d)$/.exec(key)?.[1];
  // The digit is still text here, so "0" is truthy and `num0` is found.
  if (padDigit) return firstPadDigit + Number(padDigit);
  return symbols[key] ?? null;
}

/** Returns null for an invalid accelerator. */
export function parseAccelerator(accelerator: string): KeyCombination | null {
  const names = accelerator.toLowerCase().split("+");
  // The last name has to be a key: "Ctrl+Shift" fails because "shift" isn't one, and "Ctrl+"
  // leaves an empty name. As "+" separates, the plus key is written "Plus".
  const key = names.pop() ?? "";
  const symbol = findSymbol(key);
  const held = names.map((name) => modifiers[name]);
  if (symbol === null || held.includes(undefined)) return null;
  const known = held.filter((modifier) => modifier !== undefined);
  // "Ctrl+Control+A" holds "control" once, and sorting makes the order in which modifiers were
  // written irrelevant.
  return { symbol, modifiers: [...new Set(known)].sort() };
}
