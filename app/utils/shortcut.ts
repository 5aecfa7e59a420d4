/** Converts and compares hotkeys, which are texts such as "Ctrl+Shift+A". */

export type KeyNaming = "windows" | "osx" | "other";

/** Replacements for each naming, applied in this order to the first occurrence. */
const NAMES_BY_SYSTEM: Readonly<Record<KeyNaming, readonly (readonly [string, string])[]>> = {
  windows: [
    ["Meta", "Windows"],
    ["Command", "Windows"],
    ["Option", "Alt"],
  ],
  osx: [
    ["Meta", "Command"],
    ["Windows", "Command"],
    ["Alt", "Option"],
  ],
  other: [
    ["Command", "Meta"],
    ["Windows", "Meta"],
    ["Option", "Alt"],
  ],
};

let naming: KeyNaming = "other";

/** Called at start by the platform modules, because this one can't import them. */
export function setKeyNaming(system: KeyNaming): void {
  naming = system;
}

const KEY_NAMES: Readonly<Record<number, string>> = {
  8: "Backspace",
  9: "Tab",
  13: "Enter",
  16: "Shift",
  17: "Ctrl",
  18: "Alt",
  19: "Pause",
  20: "Capslock",
  27: "Esc",
  32: "Space",
  33: "PageUp",
  34: "PageDown",
  35: "End",
  36: "Home",
  37: "Left",
  38: "Up",
  39: "Right",
  40: "Down",
  45: "Insert",
  46: "Del",
  106: "*",
  107: "+",
  109: "-",
  110: ".",
  111: "/",
  144: "NumLock",
  145: "Scroll",
  186: ";",
  187: "=",
  188: ",",
  189: "-",
  190: ".",
  191: "/",
  192: "`",
  219: "[",
  220: "\\",
  221: "]",
  222: "'",
  224: "Meta",
};

const MODIFIERS: ReadonlySet<string> = new Set([
  "Alt",
  "Meta",
  "Ctrl",
  "Shift",
  "Option",
  "Windows",
  "Command",
]);

/** Compared by name, because their key codes differ between browsers. */
const MODIFIER_KEYS: ReadonlySet<string> = new Set(["Shift", "Control", "Alt", "AltGraph", "Meta"]);
const MODIFIER_CODES: ReadonlySet<number> = new Set([16, 17, 18, 224]);

/** Key code during text composition, for example with a Chinese input method. */
const COMPOSITION_CODE = 229;

const isBetween = (code: number, first: number, last: number): boolean =>
  code >= first && code <= last;

function nameKey(code: number, key: string): string {
  if (isBetween(code, 96, 105)) return String(code - 96);
  if (isBetween(code, 112, 123)) return `F${code - 111}`;
  const isLetterOrDigit = isBetween(code, 48, 57) || isBetween(code, 65, 90);
  return KEY_NAMES[code] ?? (isLetterOrDigit ? String.fromCharCode(code) : key);
}

export function formatKeyDecoration<Text extends string | null | undefined>(
  hotkey: Text,
): string | Text {
  if (!hotkey) return hotkey;
  return NAMES_BY_SYSTEM[naming].reduce<string>(
    (text, [name, systemName]) => text.replace(name, systemName),
    hotkey,
  );
}

/** Keys with different names in accelerators. */
const ACCELERATOR_NAMES: ReadonlyMap<string, string> = new Map([
  ["Windows", "Super"],
  ["Del", "Delete"],
  ["Scroll", "Scrolllock"],
]);

/** Converts a hotkey to an accelerator for global shortcuts. */
export const toAccelerator = (hotkey: string): string =>
  formatKeyDecoration(hotkey)
    .replace(/(^|\+)\+$/, "$1Plus")
    .split("+")
    .map((name) => ACCELERATOR_NAMES.get(name) ?? name)
    .join("+");

type KeyPress = Pick<
  KeyboardEvent,
  "shiftKey" | "ctrlKey" | "altKey" | "metaKey" | "keyCode" | "key"
>;

/** Returns the hotkey text for a key event. */
export function getKeyDecoration(event: KeyPress): string {
  const { keyCode, key } = event;
  const isModifier = MODIFIER_CODES.has(keyCode) || MODIFIER_KEYS.has(key);
  const hasName = keyCode !== 0 && keyCode !== COMPOSITION_CODE && !isModifier;
  const parts = [
    event.shiftKey && "Shift",
    event.ctrlKey && "Ctrl",
    event.altKey && "Alt",
    event.metaKey && "Meta",
    hasName && nameKey(keyCode, key),
  ];
  return formatKeyDecoration(parts.filter(Boolean).join("+"));
}

/** Whether a hotkey consists only of modifiers, which makes it invalid. */
export const isOnlyModifyKeys = (hotkey: string | null | undefined): boolean =>
  Boolean(hotkey) && (hotkey ?? "").split("+").every((name) => MODIFIERS.has(name));
