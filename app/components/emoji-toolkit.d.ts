declare module "emoji-toolkit" {
  export interface Emoji {
    /** Code points without joiners: the name of the emoji's picture. */
    readonly uc_base: string;
    /** The fully qualified sequence. */
    readonly uc_full: string;
    readonly shortnames: readonly string[];
    readonly category: string;
  }

  /** The emoji data. */
  const toolkit: {
    /** By canonical shortname. */
    readonly emojiList: Readonly<Record<string, Emoji | undefined>>;
    /** From an alternative shortname to the canonical one. */
    readonly altShortNames: Readonly<Record<string, string | undefined>>;
    /** From characters to the canonical shortname. */
    readonly shortnameLookup: Readonly<Record<string, string | undefined>>;
  };
  export default toolkit;
}
