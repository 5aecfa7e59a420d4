/** How a page asks for a window: everything that goes into text is encoded, names of files above all. */

/** Where the scripts of a page come from is the same for all windows of a program. */
const SHARED_SWITCHES = ["HOT", "HOT_SERVER", "HTTPS"] as const;

/** The address of the one page file, as the window type and window of the given names. */
export function generateWindowUrl(windowType: string, name: string): string {
  const query = new URLSearchParams({ ENTRY: windowType, WIN_NAME: name });
  for (const key of SHARED_SWITCHES) query.set(key, pageEnvironment[key] ?? "");
  const [pageFile = ""] = location.href.split(/[?#]/, 1);
  return `${pageFile}?${query}`;
}

export type WindowFeatures = Readonly<Record<string, string | number | boolean | undefined>>;

/** "key=value" pairs; the main process reads size, title and others from them. */
export const generateWindowFeatures = (features: WindowFeatures): string =>
  Object.entries(features)
    .flatMap(([key, value]) =>
      value === undefined ? [] : [`${key}=${encodeURIComponent(String(value))}`],
    )
    .join(",");
