/** The colours of an app's header, which can follow those of the app's page. */
import { isRecord } from "@/utils/is-record";
import { parseValue } from "@/utils/parse-value";

export type HeaderStyle = Readonly<Record<string, unknown>>;

/** @param style CSS properties, their JSON text, or a background colour */
export function readHeaderStyle(style: unknown): HeaderStyle | undefined {
  if (typeof style !== "string") return isRecord(style) ? style : undefined;
  if (!style) return undefined;
  if (!style.startsWith("{")) return { background: style };
  const parsed = parseValue(style);
  return isRecord(parsed) ? parsed : undefined;
}

/** Returns a script for an app's page. It gives the app's header the colours of the page. */
export const headerStyleScript = (app: string): string => `(() => {
  const background = getComputedStyle(document.body).backgroundColor;
  const [red = 255, green = 255, blue = 255, alpha = 1] = (background.match(/[\\d.]+/g) || []).map(Number);
  const isLight = alpha < 0.5 || 0.299 * red + 0.587 * green + 0.114 * blue > 150;
  const color = isLight ? "#000" : "#fff";
  callKRTCommand("setAppHeaderStyle", ${JSON.stringify(app)}, JSON.stringify({ background, color }));
})();`;
