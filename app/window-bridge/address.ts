/**
 * Builds the address and features of a child window. All values are encoded, because file names can
 * contain any character.
 */

/** Passed on to child windows: they load their scripts from the same place. */
const SHARED_SWITCHES = ["HOT", "HOT_SERVER", "HTTPS"] as const;

/** The address of the application's page file for a window type and name. */
export function generateWindowUrl(windowType: string, name: string): string {
  const query = new URLSearchParams({ ENTRY: windowType, WIN_NAME: name });
  for (const key of SHARED_SWITCHES) query.set(key, pageEnvironment[key] ?? "");
  const [pageFile = ""] = location.href.split(/[?#]/, 1);
  return `${pageFile}?${query}`;
}

export type WindowFeatures = Readonly<Record<string, string | number | boolean | undefined>>;

/** "key=value" pairs, which the main process reads as window options. */
export const generateWindowFeatures = (features: WindowFeatures): string =>
  Object.entries(features)
    .flatMap(([key, value]) =>
      value === undefined ? [] : [`${key}=${encodeURIComponent(String(value))}`],
    )
    .join(",");
