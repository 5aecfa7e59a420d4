const PLAIN = /^[\w.!~*'()-]?$/;

/** One letter finds half the company; one Chinese character is a word. */
export const isTooShort = (text: string): boolean => PLAIN.test(text);
