import { isWebAddress } from "@/utils/html-helper";
import pinyin from "@/utils/pinyin";
import { type MatchRule, matchScore } from "@/utils/search-score";
import { toFileAddress } from "@/utils/url-helper";
import type { Extension } from "./base-extension";
import { localizedTextOf, textOf } from "./package";

const MATCH_RULES: readonly MatchRule[] = [
  { name: "name", equal: 100, include: 50 },
  { name: "displayName", equal: 100, include: 50 },
  { name: "pinyinNames", equal: 50, include: 25 },
  { name: "authorName", equal: 100, prefix: "@" },
  { name: "publisherName", equal: 100, prefix: "@" },
  { name: "extKeywords", equal: 50, include: 10, array: true },
  { name: "extDisplayName", equal: 50, include: 25 },
  { name: "extName", equal: 50, include: 25 },
  { name: "extPinyinNames", equal: 50, include: 25 },
];

/** One theme of a package. */
export class Theme {
  constructor(
    private readonly data: Readonly<Record<string, unknown>>,
    readonly extension: Extension,
  ) {
    if (!data) throw new Error('Theme error: The "data" param can not be empty.');
    if (!extension) throw new Error('Theme error: The "extension" param can not be empty.');
  }

  get name(): string {
    return textOf(this.data.name) ?? "";
  }

  get id(): string {
    return `${this.extension.name}:${this.name}`;
  }

  get displayName(): string {
    return localizedTextOf(this.data.displayName) ?? this.name;
  }

  get pinyinNames(): string {
    return pinyin(this.displayName);
  }

  /** Represents the theme in lists. */
  get color(): string | undefined {
    return textOf(this.data.color);
  }

  /** Whether the style is added to the client's own one or replaces it. */
  get inject(): "append" | "override" {
    return this.data.inject === "override" ? "override" : "append";
  }

  get isAppend(): boolean {
    return this.inject === "append";
  }

  get isOverride(): boolean {
    return this.inject === "override";
  }

  /** The address of the stylesheet. */
  get styleFile(): string | undefined {
    const style = textOf(this.data.style);
    if (!style || isWebAddress(style)) return style;
    return toFileAddress(localAPI.pathJoin(this.extension.localPath ?? "", style));
  }

  /** "light", "dark" or another colour scheme. */
  get scheme(): string {
    return textOf(this.data.scheme) ?? "light";
  }

  get author(): unknown {
    return this.extension.author;
  }

  get authorName(): string | undefined {
    return this.extension.authorName;
  }

  get publisher(): unknown {
    return this.extension.publisher;
  }

  get publisherName(): string | undefined {
    return this.extension.publisherName;
  }

  get extName(): string {
    return this.extension.name;
  }

  get extDisplayName(): string {
    return this.extension.displayName;
  }

  get extPinyinNames(): string {
    return this.extension.pinyinNames;
  }

  get extDescription(): string | undefined {
    return this.extension.description;
  }

  get extKeywords(): unknown {
    return this.extension.keywords;
  }

  /** Scores the theme for search words in lower case. 0 means no match. */
  getMatchScore(words: readonly string[]): number {
    return matchScore(MATCH_RULES, this, words);
  }
}

export default Theme;
