declare module "emoji-toolkit" {
  export interface Emoji {
    /** Code points without joiners, used as the picture's name. */
    readonly uc_base: string;
    /** The fully qualified code points. */
    readonly uc_full: string;
    readonly shortnames: readonly string[];
    readonly category: string;
  }

  const toolkit: {
    /** Emoji by canonical shortname. */
    readonly emojiList: Readonly<Record<string, Emoji | undefined>>;
    /** Alternative to canonical shortnames. */
    readonly altShortNames: Readonly<Record<string, string | undefined>>;
    /** Characters to canonical shortnames. */
    readonly shortnameLookup: Readonly<Record<string, string | undefined>>;
  };
  export default toolkit;
}
