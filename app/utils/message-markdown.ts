/**
 * Renders the Markdown of messages. Much that people type only looks like Markdown, which would
 * take words or signs away from it. Such text is shown as it was typed.
 */
import type { MarkedExtension } from "marked";
import { escapeHTML } from "./html-helper";
import { COLON_IN_CODE, parse } from "./markdown";
import { ELEMENTS } from "./parse-html";

const WITH_END = [...ELEMENTS, "body", "details", "html", "summary"];

/** Returns a pattern for the tags of a message, but not for those that people write about. */
function createTagPattern(message: string): RegExp {
  const tags = new Set(message.toLowerCase().match(/<\/?[a-z][a-z\d]*/g));
  const closed = WITH_END.filter((name) => tags.has(`<${name}`) && tags.has(`</${name}`));
  const names = ["br", "hr", ...closed].join("|");
  return new RegExp(`^ *<(?:/?(?:${names})\\b|img\\s+[\\w-]+=)`, "i");
}

/**
 * Matches a mark that isn't emphasis, after the character before it: "20*30*40 cm",
 * "x**2 + y**2", "*.doc;*.xls", "src/**", "__init__".
 */
const NO_EMPHASIS =
  /^(?:[\w)*\\/][*_](?![*_])[!-~]|\w\*\*\d|.\*[!%&),./:;=>?\]|}]|.\*\*\/|.__?[a-z]+__)/s;
/** Captures the label of an address that is written apart from its link. */
const DEFINITION = /^ {0,3}(\[[^\][]+\]): *<?https?:/;

/** For the parser, undefined means text, and false means that the usual rules apply. */
const asText = (condition: boolean): undefined | false => (condition ? undefined : false);

function createRules(message: string): MarkedExtension {
  const tag = createTagPattern(message);
  const labels = new Set(message.toLowerCase().match(/\[[^\][]+\](?!:)/g));
  // "C:\Users\_new", "{\"a\":1}" or "a\.b". Markdown only needs a backslash before its own signs.
  const hasBackslashes = /\\(?:[a-z\d"'/|(){};$?&]|_\(|(?<!\d\\)\.)/i.test(message);
  return {
    // Each gets the rest of the message.
    tokenizer: {
      // "How do I add a <title> to List<String>?"
      html: (rest) => asText(!tag.test(rest)),
      tag: (rest) => asText(!tag.test(rest)),
      // "Mia <mia@a.de>" or "vector<std::string>"
      autolink: (rest) => asText(/^<(?!https?:)/.test(rest)),
      // "9:00~12:00, 13:00~17:00"
      del: (rest) => asText(!rest.startsWith("~~")),
      emStrong: (rest, _, previous) =>
        asText(NO_EMPHASIS.test((previous || " ") + rest.slice(0, 20))),
      escape: () => asText(hasBackslashes),
      // A command that continues on the next line
      br: (rest) => asText(rest.startsWith("\\")),
      // "handlers[key](event)": there is no sign of an address
      link: (rest) => asText(/^!?\[[^\][]*\]\([^\s()<:/@#!|]*\)/.test(rest)),
      // "[Anna]: yes", or "[Notes]: https://a.b" without a link such as "[Notes]"
      def: (rest) => asText(!labels.has(DEFINITION.exec(rest)?.[1]?.toLowerCase() ?? "")),
      // ">5 years"
      blockquote: (rest) => asText(/^ {0,3}>[=\d]/.test(rest)),
    },
    renderer: {
      // "15. March or\n18. March": numbers that aren't text could change, and wouldn't be copied
      list({ ordered, items }) {
        if (!ordered) return false;
        // Who begins each of several lines with "1." wants them counted.
        const isCounted = items.length > 2 && items.every(({ raw }) => /^\s*1\./.test(raw));
        const rows = items.map(({ raw, tokens }, row) => {
          const number = isCounted ? `${row + 1}.` : /\d+./.exec(raw)?.[0];
          const html = this.parser.parse(tokens).replace(/^(?:<p>)?/, `$&<span>${number} </span>`);
          return `<div class="numbered">${html}</div>\n`;
        });
        return rows.join("");
      },
      // "Thanks\n--\nMia"
      heading({ raw, tokens }) {
        const [, line] = /\n *(--?|==?)\s*$/.exec(raw) ?? [];
        return line ? `<p>${this.parser.parseInline(tokens)}<br>${line}</p>\n` : false;
      },
    },
  };
}

/**
 * Marks of code beside words, as in "```a = 1" and "b = 2```". They need lines of their own, with
 * the same indentation or quotation marks. The first can be followed by a language and a file name.
 */
const MARK_BEFORE_WORDS = /^([ \t>]*)```(?! *(?:[\w+#.-]*:\S.*|[\w+#.-]+ *)?$)([^`\n]+)$/gm;
const MARK_BEHIND_WORDS =
  /^([ \t>]*)(?![ \t>]|(?:[*+-]|\d+\.) *```)([^`\n\r\u2028\u2029]*[^`\s]) *```$/gm;

export function parseMessage(message: string): string {
  // "+" would be an empty list.
  if (!/[\p{L}\p{N}]/u.test(message)) return `<p>${escapeHTML(message)}</p>\n`;
  const text = message
    .replace(MARK_BEFORE_WORDS, "$1```\n$1$2")
    .replace(MARK_BEHIND_WORDS, "$1$2\n$1```");
  // A list within a list begins on a new line, also in summaries and copies.
  return parse(text, createRules(text)).replace(/(?<=.)<div class="numbered">/g, "\n$&");
}

/** Fenced code, which can extend to the end, and code within a line. */
const CODE = /((?<!`)```(?!`).*?(?:(?<!`)```(?!`)|$)|`[^`\n]+`)/s;

type Change = (text: string) => string;

/** Changes the source of a message. Code stays as it is, unless there is a function for it. */
export const changeSource = (
  message: string,
  change: Change,
  changeCode: Change = (code) => code,
): string =>
  message
    .split(CODE)
    .map((piece, place) => (place % 2 === 0 ? change(piece) : changeCode(piece)))
    .join("");

/** Changes the names of emoji in the source of a message, also in code, as `parseMessage` shows it. */
export const changeEmojiNames = (message: string, change: Change): string =>
  changeSource(message, change, (code) => code.split(COLON_IN_CODE).map(change).join(":"));
