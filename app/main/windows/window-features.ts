/** Parses the features that a page passes to `window.open`. Unknown features are ignored. */
import type { BrowserWindowConstructorOptions } from "electron";

/** Electron's options plus those of `AppChildWindow`. */
export interface ChildWindowOptions extends BrowserWindowConstructorOptions {
  closeConfirm?: boolean;
  closeConfirmLabel?: string;
  /** Shown on the taskbar button while the window is focused. */
  overlayIcon?: string;
  maximize?: boolean;
}

const readNumber = (text: string): number | undefined =>
  text.trim() !== "" && Number.isFinite(Number(text)) ? Math.round(Number(text)) : undefined;
const readFlag = (text: string): boolean => ["", "true", "yes", "1"].includes(text);
const readText = (text: string): string => text;

const features = {
  title: readText,
  width: readNumber,
  height: readNumber,
  minWidth: readNumber,
  minHeight: readNumber,
  maxWidth: readNumber,
  maxHeight: readNumber,
  x: readNumber,
  y: readNumber,
  center: readFlag,
  resizable: readFlag,
  minimizable: readFlag,
  maximizable: readFlag,
  fullscreenable: readFlag,
  alwaysOnTop: readFlag,
  skipTaskbar: readFlag,
  backgroundColor: readText,
  vibrancy: readText,
  maximize: readFlag,
  overlayIcon: readText,
  closeConfirm: readFlag,
  closeConfirmLabel: readText,
} satisfies Partial<Record<keyof ChildWindowOptions, (text: string) => unknown>>;

const isFeature = (key: string): key is keyof typeof features => Object.hasOwn(features, key);

/** Values are percent-encoded, because features are separated by commas. */
function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Parses "key=value" pairs separated by commas. */
export function readWindowFeatures(text: string): ChildWindowOptions {
  const options: Record<string, unknown> = {};
  for (const pair of text.split(",")) {
    const [key = "", ...rest] = pair.split("=");
    const name = key.trim();
    if (!isFeature(name)) continue;
    const value = features[name](decode(rest.join("=")));
    if (value !== undefined) options[name] = value;
  }
  return options;
}
