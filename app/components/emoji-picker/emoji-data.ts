/** Emoji for pickers, created from the emoji table when the first picker opens. */
import toolkit from "@/components/emoji";
import { EMOJI_ORDER, FLAG_ORDER } from "./emoji-order";

/** An entry in the format that pickers expect. */
export interface PickerEmoji {
  /** Name of the picture file. */
  readonly unicode: string;
  /** The fully qualified code points, if they differ. */
  readonly unicode_alt: string;
  readonly name: string;
  /** Position, starting at 1. */
  readonly emoji_order: string;
  readonly shortname: string;
  readonly category: string;
  readonly aliases: readonly string[];
  readonly aliases_ascii: readonly string[];
  /** Words for the search. */
  readonly keywords: readonly string[];
}

/** Emoji by name; empty until a picker opens. */
const table: Record<string, PickerEmoji> = {};
export default table;

const TONES = ["🏻", "🏼", "🏽", "🏾", "🏿"];
const LETTER_A = 0x1_f1_e6;

const splitWords = (text: string): string[] => text.split(/\s+/).filter(Boolean);
const toSign = (letter: string): string =>
  String.fromCodePoint(LETTER_A + letter.charCodeAt(0) - "A".charCodeAt(0));

function listInOrder(): readonly string[] {
  const emoji = EMOJI_ORDER.flatMap(splitWords).flatMap((entry) => {
    if (!entry.endsWith("+")) return [entry];
    const base = entry.slice(0, -1);
    return [base, ...TONES.map((tone) => base + tone)];
  });
  const flags = splitWords(FLAG_ORDER).map((code) => [...code].map(toSign).join(""));
  const letters = [..."ZYXWVUTSRQPONMLKJIHGFEDCBA"].map(toSign);
  return [...emoji, ...flags, ...letters];
}

const toCodePoints = (characters: string): string =>
  [...characters].map((sign) => sign.codePointAt(0)?.toString(16).padStart(4, "0")).join("-");
const withoutColons = (shortname: string): string => shortname.slice(1, -1);

/**
 * Fills the table. Looks emoji up by their base form, because the full form can contain variation
 * selectors.
 */
export function initEmojiListForPicker(): void {
  if (table.smile) return;
  const byBase = new Map(
    Object.entries(toolkit.emojiList).map(([shortname, emoji]) => [emoji?.uc_base, shortname]),
  );
  for (const [index, characters] of listInOrder().entries()) {
    const shortname = byBase.get(toCodePoints(characters)) ?? "";
    const emoji = toolkit.emojiList[shortname];
    if (!emoji) continue;
    const name = withoutColons(shortname);
    table[name] = {
      unicode: emoji.uc_base,
      unicode_alt: emoji.uc_full === emoji.uc_base ? "" : emoji.uc_full,
      name,
      emoji_order: `${index + 1}`,
      shortname,
      category: emoji.category,
      aliases: [],
      aliases_ascii: [],
      keywords: [name, ...emoji.shortnames.map(withoutColons)],
    };
  }
}
