import type { Header } from "@host/engine/protocol";

/**
 * Removes what forbids a page to be shown in a frame: in Electron an embedded page isn't one.
 * Returns null when there is nothing to remove.
 */
export function allowFraming(headers: readonly Header[]): Header[] | null {
  let hasChanged = false;
  const allowed = headers.flatMap(({ name, value }): Header[] => {
    const isPolicy = /^content-security-policy$/i.test(name);
    const rest = isPolicy ? value.replace(/\bframe-ancestors\b[^;,]*/gi, "") : value;
    const isRefusal = /^x-frame-options$/i.test(name);
    hasChanged ||= isRefusal || rest !== value;
    return isRefusal ? [] : [{ name, value: rest }];
  });
  return hasChanged ? allowed : null;
}
