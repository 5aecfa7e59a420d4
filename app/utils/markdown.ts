/**
 * The Markdown renderer. The result can still contain HTML from the text, so it must go through
 * `sanitizeHTML`.
 */
import { type Links, Marked, type MarkedExtension, Tokenizer, type Tokens } from "marked";
import { getCopyCodeHint } from "./copy-code-hint";
import { escapeAttribute, escapeHTML } from "./html-helper";

/** Colons that can't begin the name of an emoji in code, as in "user:id:5". */
export const COLON_IN_CODE = /(?<=\w):(?=[-+\w]+:)/g;

const escapeCode = (code: string): string => escapeAttribute(code).replace(COLON_IN_CODE, "&#58;");

/** The copy command copies the element after the button, so the code must follow it. */
function renderCode(code: string, infoText = ""): string {
  const [language] = infoText.trim().split(/\s/);
  const languageMark = language ? ` data-lang="${escapeAttribute(language)}"` : "";
  const hint = escapeAttribute(getCopyCodeHint());
  return [
    `<pre class="code-block"${languageMark}>`,
    `<div class="hint--left btn-copy-code app-link" data-url="!copyCode/" data-hint="${hint}">`,
    '<button type="button" class="btn iconbutton -rounded primary-pale text-primary">',
    '<i class="icon mdi mdi-code-not-equal-variant icon-2x"></i></button></div>',
    `<code${languageMark}>${escapeCode(code)}</code></pre>\n`,
  ].join("");
}

/** Matches an address before a quote or a Chinese word. For Markdown, only a space ends it. */
const ADDRESS =
  /^(?:https?:\/\/|www\.)(?:[^\s<"\u2000-\uffff]|(?<![a-z\d])[\u4e00-\u9fa5]){1,2000}(?=["\u2000-\u4dff\u9fa6-\uffff]|(?<=[a-z\d])[\u4e00-\u9fa5])/i;

/** Tags of elements that would hide the text behind them. */
const HIDING = /<(?=\/?(?:iframe|noembed|noframes|plaintext|script|style|textarea|title|xmp)\b)/gi;

/** Deeper nesting would overflow the stack. */
const MAX_NESTING = 100;
/** For each marker of a list at the beginning of a line, the parser reads all that follow again. */
const DEEP_LINE = /^(?:[ \t>]*(?:[*+-]|\d{1,9}[.)])[ \t]){100}/m;

/**
 * Maximum number of characters that are searched for the end of emphasis, quotes, tables and
 * underlined headings. A mark without an end is searched up to the end of its paragraph, so
 * thousands of them would take minutes. Includes the addresses of links that are defined once and
 * used repeatedly.
 */
const searchLimit = (text: string): number => 200_000 + 10 * text.length;

const PARAGRAPH_END = /\n[ \t]*\n/;
const LIST_BEGIN = /^ {0,3}(?:[*+-]|\d{1,9}[.)])/;
const TABLE_BEGIN = /^[^\n]*\n[ \t:|-]+(?:\n|$)/;
const MAX_COLUMNS = 200;
/** Short rows are filled with empty cells. This limits their number. */
const MAX_ADDED = 1000;

function paragraphLength(source: string): number {
  const end = source.search(PARAGRAPH_END);
  return end < 0 ? source.length : end;
}

function isTooLarge(table: string): boolean {
  const [header = "", ...rows] = table.slice(0, paragraphLength(table)).split("\n");
  const columns = header.split("|").length;
  return columns > MAX_COLUMNS || columns * rows.length > table.length + MAX_ADDED;
}

/** Matches bold text in Chinese or Japanese. */
const BOLD = /^\*\*(?=[^*\n]*[\u3040-\u9fff])(?!\s)[^*\n]+(?<!\s)\*\*(?!\*)/;

/** Treats syntax beyond the limits as text. */
class LimitedTokenizer extends Tokenizer {
  private depth = 0;
  private searchable: number;

  constructor(text: string) {
    super();
    this.searchable = DEEP_LINE.test(text) ? -1 : searchLimit(text);
  }

  override blockquote(source: string) {
    if (!/^ {0,3}>/.test(source)) return undefined;
    return this.search(source, () => super.blockquote(source));
  }

  override list(source: string) {
    if (!LIST_BEGIN.test(source) || this.searchable < 0) return undefined;
    this.searchable -= paragraphLength(source);
    return this.nest(() => super.list(source));
  }

  override table(source: string) {
    if (!TABLE_BEGIN.test(source)) return undefined;
    return this.search(source, () => (isTooLarge(source) ? undefined : super.table(source)));
  }

  override lheading(source: string) {
    return this.search(source, () => super.lheading(source));
  }

  override emStrong(source: string, maskedSource: string, previous?: string) {
    if (!/^[*_]/.test(source)) return undefined;
    const read = () =>
      this.boldWithoutSpaces(source, maskedSource) ??
      super.emStrong(source, maskedSource, previous);
    return this.search(source, read);
  }

  /**
   * As in "**注意：**明天". Markdown wants a space or a sign on the other side of marks beside a sign,
   * but Chinese and Japanese have no spaces.
   */
  private boldWithoutSpaces(source: string, maskedSource: string): Tokens.Strong | undefined {
    const length = BOLD.exec(maskedSource.slice(-source.length))?.[0].length;
    if (!length) return undefined;
    const text = source.slice(2, length - 2);
    const tokens = this.lexer.inlineTokens(text);
    return { type: "strong", raw: source.slice(0, length), text, tokens };
  }

  /** Also reads addresses without "<". An own `url` would make the parser slow for other texts. */
  override autolink(source: string) {
    const [address] = (!this.lexer.state.inLink && ADDRESS.exec(source)) || [];
    return address ? super.url(address) : super.autolink(source);
  }

  override del(source: string, maskedSource: string, previous?: string) {
    if (!source.startsWith("~")) return undefined;
    return this.search(source, () => super.del(source, maskedSource, previous));
  }

  override reflink(source: string, links: Links) {
    if (this.searchable < 0) return undefined;
    const token = super.reflink(source, links);
    if (token && "href" in token) this.searchable -= token.href.length + (token.title?.length ?? 0);
    return token;
  }

  private search<Token extends { raw: string }>(
    source: string,
    read: () => Token | undefined,
  ): Token | undefined {
    if (this.searchable < 0) return undefined;
    const token = this.nest(read);
    this.searchable -= token ? token.raw.length : paragraphLength(source);
    return token;
  }

  private nest<Token>(read: () => Token): Token | undefined {
    if (this.depth === MAX_NESTING) return undefined;
    this.depth++;
    try {
      return read();
    } finally {
      this.depth--;
    }
  }
}

/** @param changes replace parts of the parser and the renderer */
export function parse(text: string, changes: MarkedExtension = {}): string {
  const parser = new Marked({
    breaks: true,
    gfm: true,
    renderer: {
      code: ({ text, lang }) => renderCode(text, lang),
      codespan: ({ text }) => `<code>${escapeCode(text)}</code>`,
      html: ({ text }) => text.replace(HIDING, "&lt;"),
    },
  }).setOptions({ tokenizer: new LimitedTokenizer(text) });
  try {
    return parser.use(changes).parse(text, { async: false });
  } catch (error) {
    // The parser can't continue a quote that has reached a limit.
    console.warn("A text is shown without its Markdown.", error);
    return `<p>${escapeHTML(text)}</p>`;
  }
}

const markdown = { parse };

export default markdown;
