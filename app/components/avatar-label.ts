/** Calculates font sizes for the letters on avatars. */
import { getAsciiWidth, isWideCharacter } from "@/utils/string-helper";

export type CrowdLevel = 0 | 1 | 2;

const TOKEN = /:\w+:|\S/gu;
const TOKEN_OR_BLANK = /:\w+:|./gsu;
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

/** Maximum line width as a fraction of the avatar's width. */
const LINE_WIDTH = { 0: 0.7, 1: 0.89 } as const;
/** Width of an em, in the units of `getAsciiWidth`. */
const EM = 52;
/** For spaces and other scripts. */
const USUAL_WIDTH = 30;

const widthOf = (token: string): number =>
  isWide(token) ? EM : getAsciiWidth(token) || USUAL_WIDTH;

/** Returns the font size in pixels for an avatar of the given size. */
export function labelFontSize(label: string, size: number, level = crowdLevel(label)): number {
  const usual = Math.round((size / 2) * SCALE[level]);
  if (level === 2) return usual; // several lines
  const tokens = label.trim().match(TOKEN_OR_BLANK) ?? [];
  const width = tokens.reduce((sum, token) => sum + widthOf(token), 0);
  return Math.min(usual, Math.floor((size * LINE_WIDTH[level] * EM) / width));
}
