/** Wide letters and digits, narrow kana, and letters with separate accents. */
const VARIANTS = /[\uff01-\uffee]+|\p{L}[\u0300-\u036f\u3099\u309a]{1,3}/gu;

/**
 * Converts a text to the form in which searches compare it, so that capital letters and the wide
 * letters of Japanese and Chinese keyboards make no difference.
 */
export const toSearchText = (text = ""): string =>
  // Normalizing a whole message can take minutes if it has thousands of accents in a row.
  text.replace(VARIANTS, (variant) => variant.normalize("NFKC")).toLowerCase();

/** Words can also be separated by the wide space. */
export const toSearchWords = (text: string): readonly string[] =>
  toSearchText(text).split(/\s+/).filter(Boolean);
