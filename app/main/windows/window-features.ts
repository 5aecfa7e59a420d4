/** The features that a page may give a window it opens. Whatever isn't named here is ignored. */
import type { BrowserWindowConstructorOptions } from "electron";

/** Options of a child window that the toolkit itself doesn't know. */
export interface ChildWindowOptions extends BrowserWindowConstructorOptions {
  closeConfirm?: boolean;
  closeConfirmLabel?: string;
  /** Shown on the taskbar entry while the window has the focus. */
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

/** Values are percent-encoded, since a comma would begin the next feature. */
function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Reads "key=value" pairs joined by commas. */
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
