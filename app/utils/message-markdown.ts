/**
 * Renders the Markdown of messages. Much that people type only looks like Markdown, which would
 * take words or signs away from it. Such text is shown as it was typed.
 */
import type { MarkedExtension } from "marked";
import { escapeHTML } from "./html-helper";
import { parseWith, readTagName } from "./markdown";
import { ELEMENTS } from "./parse-html";

const WITH_END = [...ELEMENTS, "details", "summary"];
const WITHOUT_END = /^(?:br|hr|img)$/;
/** Programs can leave out these end tags. In a text without other HTML, people write about them. */
const END_OPTIONAL = /^(?:p|li|d[dt]|t[dhr]|tbody|tfoot|thead)$/;

/** Returns a function that recognises the tags of a message at the beginning of a text. */
function createTagCheck(message: string): (text: string) => boolean {
  const tags = new Set(message.toLowerCase().match(/<\/?[a-z][a-z\d]*/g));
  const closed = new Set(WITH_END.filter((name) => tags.has(`<${name}`) && tags.has(`</${name}`)));
  const isPage = closed.size > 0 || /^\s*<p\b.*<p\b/is.test(message);
  return (text) => {
    const name = readTagName(text);
    return closed.has(name) || WITHOUT_END.test(name) || (isPage && END_OPTIONAL.test(name));
  };
}

/** Captures the label of an address that is written apart from its link. */
const DEFINITION = /^ {0,3}(\[[^\]]+\]):\s*\S*[:/]/;
const LANGUAGE = /^[\w+#.-]*(?::\S+)?$/;

/** For the parser, undefined means text, and false means that the usual rules apply. */
const asText = (condition: boolean): undefined | false => (condition ? undefined : false);

function createRules(message: string): MarkedExtension {
  const isTag = createTagCheck(message);
  const labels = new Set(message.toLowerCase().match(/\[[^\][]+\](?!:)/g));
  return {
    // Each gets the rest of the message.
    tokenizer: {
      // "How do I add a <title> to List<String>?"
      html: (rest) => asText(!isTag(rest)),
      tag: (rest) => asText(!isTag(rest)),
      // "9:00~12:00, 13:00~17:00"
      del: (rest) => asText(!rest.startsWith("~~")),
      // "20*30*40 cm"
      emStrong: (rest, _, previous = "") => asText(/^\*\w/.test(rest) && /\w/.test(previous)),
      // "\\server\folder"
      escape: (rest) => asText(/^\\\\[\w.-]+\\\w/.test(rest)),
      // "handlers[key](event)": there is no sign of an address
      link: (rest) => asText(/^!?\[[^\][]*\]\([^\s()<:/@#!|]*\)/.test(rest)),
      // "[Anna]: yes", or "[Notes]: https://a.b" without a link such as "[Notes]"
      def: (rest) => asText(!labels.has(DEFINITION.exec(rest)?.[1]?.toLowerCase() ?? "")),
      // "2027. A good year": there is no room for long numbers beside a list
      list: (rest) => asText(/^ {0,3}\d{3}/.test(rest)),
    },
    renderer: {
      // "15. March or\n18. March"
      listitem({ raw, tokens }) {
        const number = Number.parseInt(raw, 10);
        return number > 1 && `<li value="${number}">${this.parser.parse(tokens)}</li>\n`;
      },
      // "```a = 1"
      code(token) {
        if (!LANGUAGE.test(token.lang ?? "")) {
          const [, firstLine = ""] = /[`~]+(.*)/.exec(token.raw) ?? [];
          token.text = `${firstLine}\n${token.text}`.trimEnd();
          token.lang = "";
        }
        return false;
      },
    },
  };
}

/** "b = 2```": the mark needs a line of its own, with the same indentation or quotation marks. */
const MARK_BEHIND_WORDS = /^([ \t>]*)(?![ \t>])([^`\n]*[^`\s])```$/gm;

export function parseMessage(message: string): string {
  // "+" would be an empty list.
  if (!/[\p{L}\p{N}]/u.test(message)) return `<p>${escapeHTML(message)}</p>\n`;
  const text = message.replace(MARK_BEHIND_WORDS, "$1$2\n$1```");
  return parseWith(text, createRules(text));
}
