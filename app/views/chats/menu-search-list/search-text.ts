const PLAIN = /^[\w.!~*'()-]?$/;

/**
 * Returns whether a text is too short for a search. A single letter matches too many names, but a
 * Chinese character is a word.
 */
export const isTooShort = (text: string): boolean => PLAIN.test(text);
