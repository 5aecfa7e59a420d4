/** How much room the letters of an avatar need, so that they fit a small circle. */
import { getAsciiWidth, isWideCharacter } from "@/utils/string-helper";

export type CrowdLevel = 0 | 1 | 2;

const TOKEN = /:\w+:|\S/gu;
const FURTHER_WORD = /[ \n](?:\w+|:\w+:)/g;
const SCALE: Readonly<Record<CrowdLevel, number>> = { 0: 1, 1: 0.85, 2: 0.65 };

const isWide = (token: string): boolean =>
  (token.length > 2 && token.startsWith(":")) || isWideCharacter(token);

export function crowdLevel(label: string): CrowdLevel {
  const text = label.trim();
  const tokens = text.match(TOKEN) ?? [];
  const words = 1 + (text.match(FURTHER_WORD)?.length ?? 0);
  const wide = tokens.filter(isWide).length;
  if (wide >= 3 || tokens.length > 6 || (tokens.length > 2 && words > 1)) return 2;
  if (tokens.length <= 1) return 0;
  const isBroad = tokens.length === 3 && getAsciiWidth(text) >= 90;
  return wide > 1 || tokens.length > 3 || isBroad ? 1 : 0;
}

/** In pixels, for an avatar of the given size. */
export const labelFontSize = (size: number, level: CrowdLevel): number =>
  Math.round((size / 2) * SCALE[level]);
