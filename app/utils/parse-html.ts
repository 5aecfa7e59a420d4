/**
 * Foreign HTML is written anew, with known elements, attributes and plain styles, all closed in
 * their place. The browser's own parser needs hours for some short texts, so it only reads this.
 */
import { Parser } from "htmlparser2";

/** What Markdown and the client write, and what else plain texts consist of. */
export const ELEMENTS =
  "a abbr address article aside b big blockquote br button center cite code dd del div dl dt em figcaption figure font footer h1 h2 h3 h4 h5 h6 header hr i img input ins kbd li main mark nav ol p pre rp rt ruby s samp section small span strike strong sub sup table tbody td tfoot th thead tr tt u ul var wbr";
/** Also data attributes. */
export const ATTRIBUTES =
  "align alt checked class color colspan disabled height href rowspan src start style title type valign width";
/** Web pages are described in the additional ones. */
const KNOWN = new Set(`${ELEMENTS} link meta title`.split(" "));
const KNOWN_ATTRIBUTE = new RegExp(
  `^(?:${ATTRIBUTES.replaceAll(" ", "|")}|charset|content|name|property|rel|sizes|(?:aria|data)-[\\w.-]+)$`,
);
const EMPTY = /^(?:[bh]r|img|input|link|meta|wbr)$/;
/** Other unknown elements are replaced by their content. */
const WITHOUT_TEXT = /^(?:iframe|math|noscript|script|style|svg|template)$/;

/** These end paragraphs and ruby texts. */
const BLOCK =
  /^(?:address|article|aside|blockquote|center|d[dlt]|div|fig.*|footer|h[1-6r]|header|li|main|nav|[ou]l|p|pre|section|table)$/;
const TABLE_PART = /^t(?:body|d|foot|h|head|r)$/;
/** Only contain parts of the table. */
const TABLE_FRAME = /^t(?:able|body|foot|head|r)$/;
/** A tag ends the open elements of its group. The last group of an element counts. */
const GROUPS = new Map(
  "tbody tfoot thead tr td th|tr td th|td th|h1 h2 h3 h4 h5 h6|dd dt|li|rp rt|ruby|a|button"
    .split("|")
    .map((group) => group.split(" "))
    .flatMap((group) => group.map((name) => [name, group])),
);
/** The layout time grows with each level, and with the length of a ruby text. */
const MAX_DEPTH = 50;
const MAX_RUBY = 1000;
/** Each row has all columns of its table, so thousands of both take seconds. */
const MAX_COLUMNS = 200;
const MANY_CELLS = 1000;

/** Harmless properties, without nested functions, which the browser can read twice at each level. */
const STYLES =
  /(?<![^;\s])(?:text-decoration(?:-line)?\s*:[a-z\s-]+|white-space\s*:\s*(?:pre-\w+|break-spaces)\s*|(?:background(?:-color)?|color|contain-intrinsic-height|font-(?:size|style|weight)|height|text-align|vertical-align|width)\s*:(?:[\w\s#.%!+-]|(?:rgb|hsl)a?\([\w\s.,%/+-]*\))+)(?:;|$)/gi;

/** Reports tags as they are written. It would be slow with a long list of open elements. */
class TagReader extends Parser {
  protected override isVoidElement(): boolean {
    return true;
  }
}

export function rewriteHTML(foreign: string): string {
  // Folded texts are shown.
  const source = foreign.replace(/(<\/?)(?:details|summary)(?=[\s/>])/gi, "$1div");
  const hasSpans = source.split(/<t[dh]/i, MANY_CELLS).length < MANY_CELLS;
  const open: string[] = [];
  let html = "";
  let hidden = "";
  let columns = 0;
  let rubyPlace = 0;

  /** Ends the last of these elements, but not one around the current list or table. */
  const end = (name: string): void => {
    const boundary = /^(?:d[dt]|li)$/.test(name) ? /^(?:[dou]l|table)$/ : /^table$/;
    const place = open.findLastIndex((other) => other === name || boundary.test(other));
    if (open[place] !== name) return;
    for (const other of open.splice(place).reverse()) html += `</${other}>`;
  };
  const mayContain = (name: string): boolean =>
    open.length < MAX_DEPTH &&
    columns <= MAX_COLUMNS &&
    TABLE_FRAME.test(open.at(-1) ?? "") === TABLE_PART.test(name);
  const writeAttribute = (name: string, given: string): void => {
    if (!KNOWN_ATTRIBUTE.test(name) || (name.endsWith("span") && !hasSpans)) return;
    // Copied code keeps its spaces, but its long lines are broken.
    const wrapped = given.replace(/(white-space\s*:\s*pre)(?=\s*(?:;|$))/gi, "$1-wrap");
    const value = name === "style" ? (wrapped.match(STYLES) ?? []).join(" ") : given;
    html += ` ${name}="${value.replaceAll('"', "&quot;")}"`;
  };

  const ontext = (text: string): void => {
    if (html.length + text.length > rubyPlace + MAX_RUBY) end("ruby");
    if (!hidden) html += text.replaceAll("<", "&lt;");
  };
  const onopentag = (name: string, attributes: Readonly<Record<string, string>>): void => {
    if (hidden) return;
    if (BLOCK.test(name)) for (const line of ["p", "ruby"]) end(line);
    for (const other of GROUPS.get(name) ?? []) end(other);
    if (name === "q") html += "“";
    if (name === "ruby") rubyPlace = html.length;
    if (/^t(?:able|r)$/.test(name)) columns = 0;
    if (/^t[dh]$/.test(name)) columns++;
    // Only drawings and formulas can end in their first tag.
    const isEnded = /^(?:math|svg)$/.test(name) && source[reader.endIndex - 1] === "/";
    if (WITHOUT_TEXT.test(name) && !isEnded) hidden = name;
    const isEmpty = EMPTY.test(name);
    if (!KNOWN.has(name) || !(isEmpty || mayContain(name))) return;
    html += `<${name}`;
    for (const [attribute, value] of Object.entries(attributes)) {
      // A named picture would hide a property of its document.
      if (attribute !== "name" || name === "meta") writeAttribute(attribute, value);
    }
    html += ">";
    if (!isEmpty) open.push(name);
  };
  const reader = new TagReader({ ontext, onopentag }, { decodeEntities: false });
  reader.onclosetag = (start, place) => {
    const name = source.slice(start, place).toLowerCase();
    if (name === hidden) hidden = "";
    if (hidden) return;
    if (name === "q") html += "”";
    if (name === "br") html += "<br>";
    if (name === "table") columns = 0;
    for (const other of GROUPS.get(name) ?? [name]) end(other);
  };
  reader.end(source);
  return html;
}

/** The document doesn't run scripts or load resources. */
const parse = (html: string): Document => new DOMParser().parseFromString(html, "text/html");

export const parseHTML = (html: string): Document => parse(rewriteHTML(html));

const MAX_TAGS = 10_000;

export const hasTooManyTags = (text: string): boolean =>
  text.split("<", MAX_TAGS + 1).length > MAX_TAGS;

/** Parses the beginning of a web page or feed, for reading its metadata. */
export function parseBeginning(page: string): Document {
  const html = rewriteHTML(page.replace(/<!\[CDATA\[|\]\]>/g, ""));
  return parse(html.split("<", MAX_TAGS).join("<"));
}
