/**
 * Reads foreign HTML. The browser's own parser needs hours for some short texts, so it only gets
 * known elements, attributes and plain styles.
 */
import { Parser } from "htmlparser2";

const setOf = (names: string): ReadonlySet<string> => new Set(names.split(" "));

const BLOCKS = setOf(
  "address article aside blockquote center dd div dl dt figcaption figure footer h1 h2 h3 h4 h5 h6 header hr li main nav ol p pre section table tbody td tfoot th thead tr ul",
);
/**
 * The browser repeats unclosed ones in each following block, so they end at the next one. Only one
 * around the whole text can contain blocks.
 */
const FORMATS = setOf("b big code em font i s small strike strong tt u");
const EMPTY = setOf("br hr img input link meta wbr");
/** Other unknown elements are replaced by their text. */
const WITHOUT_TEXT = setOf("iframe script style");

/** What Markdown and the client write, and what else plain texts consist of. */
export const ELEMENTS = [
  ...BLOCKS,
  ...FORMATS,
  ...setOf("a abbr br button cite del img input ins kbd mark samp span sub sup var wbr"),
];
/** Also data attributes. */
export const ATTRIBUTES =
  "align alt checked class color colspan disabled height href rowspan src start style title type valign width";

/** Web pages are described in the additional ones. */
const KNOWN = new Set([...ELEMENTS, "link", "meta", "title"]);
const KNOWN_ATTRIBUTE = new RegExp(
  `^(?:${ATTRIBUTES.replaceAll(" ", "|")}|charset|content|name|property|rel|sizes|(?:aria|data)-[\\w.-]+)$`,
);
/** Harmless properties without entities or nested functions, which can take the browser hours. */
const STYLES =
  /(?<![^;\s])(?:background|(?:background-)?color|contain-intrinsic-height|font-(?:size|style|weight)|height|text-(?:align|decoration)|vertical-align|width)\s*:(?:[\w\s#.%!+-]|(?:rgb|hsl)a?\([\w\s.,%/+-]*\))+(?:;|$)/gi;

/** The layout time grows with each level. */
const MAX_DEPTH = 50;
const MAX_TAGS = 10_000;

function writeTag(name: string, attributes: Readonly<Record<string, string>>): string {
  let tag = `<${name}`;
  for (const [attribute, value] of Object.entries(attributes)) {
    // A named picture would hide a property of its document.
    if (!KNOWN_ATTRIBUTE.test(attribute) || (attribute === "name" && name !== "meta")) continue;
    const plain = attribute === "style" ? (value.match(STYLES) ?? []).join(" ") : value;
    tag += ` ${attribute}="${plain.replaceAll('"', "&quot;")}"`;
  }
  return `${tag}>`;
}

export function rewriteHTML(foreign: string, maxTags = Number.POSITIVE_INFINITY): string {
  // Folded texts are shown.
  const source = foreign.replace(/(<\/?)(?:details|summary)(?=[\s/>])/gi, "$1div");
  const open: string[] = [];
  let html = "";
  let isHidden = false;
  let tags = 0;
  /** Ends an open element and those inside it. */
  const end = (place: number): void => {
    if (place < 0) return;
    for (const name of open.splice(place).reverse()) html += `</${name}>`;
  };
  const ontext = (text: string): void => {
    if (!isHidden) html += text.replaceAll("<", "&lt;");
  };
  const onopentag = (name: string, attributes: Readonly<Record<string, string>>): void => {
    if (++tags === maxTags) reader.pause();
    isHidden = WITHOUT_TEXT.has(name);
    if (BLOCKS.has(name)) {
      end(open.findIndex((other, place) => other === "p" || (place > 0 && FORMATS.has(other))));
    }
    if (name === "q") html += "“";
    if (!KNOWN.has(name) || open.length === MAX_DEPTH) return;
    html += writeTag(name, attributes);
    if (!EMPTY.has(name)) open.push(name);
  };
  const onclosetag = (name: string): void => {
    isHidden = false;
    if (name === "q") html += "”";
    end(open.lastIndexOf(name));
  };
  const reader = new Parser({ ontext, onopentag, onclosetag }, { decodeEntities: false });
  reader.end(source);
  return html;
}

/** The document doesn't run scripts or load resources. */
const parse = (html: string): Document => new DOMParser().parseFromString(html, "text/html");

export const parseHTML = (html: string): Document => parse(rewriteHTML(html));

/** Parses the beginning of a web page or feed, for reading its metadata. */
export const parseBeginning = (page: string): Document =>
  parse(rewriteHTML(page.replace(/<!\[CDATA\[|\]\]>/g, ""), MAX_TAGS));

export const hasTooManyTags = (text: string): boolean =>
  text.split("<", MAX_TAGS + 1).length > MAX_TAGS;
