declare module "emoji-toolkit" {
  export interface Emoji {
    /** Code points without joiners: the name of the emoji's picture. */
    readonly uc_base: string;
    /** The fully qualified sequence. */
    readonly uc_full: string;
    readonly shortnames: readonly string[];
    readonly category: string;
  }

  /** The emoji data, with conversions between characters, shortnames and pictures. */
  const toolkit: {
    /** By canonical shortname. */
    readonly emojiList: Readonly<Record<string, Emoji | undefined>>;
    /** From an alternative shortname to the canonical one. */
    readonly altShortNames: Readonly<Record<string, string | undefined>>;
    imagePathPNG: string;
    fileExtension: string;
    ascii: boolean;
    toShort(text: string): string;
    toImage(text: string): string;
    shortnameToImage(text: string): string;
    shortnameToUnicode(text: string): string;
    mapUnicodeCharactersToShort(): Readonly<Record<string, string | undefined>>;
    convert(codePoints: string): string;
  };
  export default toolkit;
}
