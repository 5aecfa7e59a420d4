/**
 * Converts a text to the form in which searches compare it: without capital letters, separate
 * accents, and the wide letters and digits of Japanese and Chinese keyboards.
 */
export const toSearchText = (text = ""): string =>
  text
    .normalize()
    // Applied to a whole text, this form can be 18 times as long.
    .replace(/[\uff01-\uffee]+/g, (wide) => wide.normalize("NFKC"))
    .toLowerCase();

/** Words can also be separated by the wide space. */
export const toSearchWords = (text: string): readonly string[] =>
  toSearchText(text).split(/\s+/).filter(Boolean);
