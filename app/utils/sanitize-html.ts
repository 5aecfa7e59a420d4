/**
 * Sanitises all HTML that is inserted into a page. Keeps what Markdown and the client produce, and
 * other elements and attributes of plain texts. The rest is replaced by its text.
 */
import createPurifier, { type Config, type DOMPurify } from "dompurify";
import { leadsToOtherMachine } from "./foreign-address";
import { divideTexts } from "./limit-markup";
import { ATTRIBUTES, ELEMENTS, rewriteHTML } from "./parse-html";

const CONFIG = {
  ALLOWED_TAGS: ["#text", ...ELEMENTS],
  ALLOWED_ATTR: ATTRIBUTES.split(" "),
  ALLOWED_URI_REGEXP:
    /^(?:(?:https?|ftp|mailto|tel|callto|sms|xmpp|krt|blob):|[^a-z]|[a-z+.-]+(?:[^a-z+.:-]|$))/i,
  RETURN_DOM: true,
} as const satisfies Config;

const ADDRESS_ATTRIBUTES: ReadonlySet<string> = new Set(["src", "href", "data-url"]);

/** The URL parser ignores spaces and control characters. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is looked for
const IGNORED_IN_ADDRESSES = /[\u0000-\u0020]/g;

/** Includes SVG data, which the browser would draw in the page's own process. */
const RUNS_CODE = /^(?:javascript|vbscript|data(?!:image\/(?!svg))):/i;

function preparePurifier(): DOMPurify {
  const purifier = createPurifier(window);
  purifier.addHook("uponSanitizeAttribute", (element, attribute) => {
    // Larger cells would take long to lay out. 0 is the rest of the table.
    if (/span$/.test(attribute.attrName) && element instanceof HTMLTableCellElement) {
      const size = element.colSpan * element.rowSpan;
      attribute.keepAttr = size > 0 && size < 10;
    }
    if (!ADDRESS_ATTRIBUTES.has(attribute.attrName)) {
      // Hints and descriptions of pictures are drawn as a whole, which takes seconds if they are long.
      if (attribute.attrValue.length > 2000) attribute.keepAttr = false;
      return;
    }
    const address = attribute.attrValue.replace(IGNORED_IN_ADDRESSES, "");
    const isPicture = element.nodeName === "IMG";
    const isForeign = attribute.attrName === "src" && !isPicture;
    if (isForeign || leadsToOtherMachine(address) || RUNS_CODE.test(address)) {
      attribute.keepAttr = false;
    } else if (/^file:/i.test(address) && isPicture) {
      // Downloaded pictures are shown from their file.
      attribute.forceKeepAttr = true;
    }
  });
  purifier.addHook("afterSanitizeAttributes", (element) => {
    // As in lists of tasks. Nothing can be typed into a message.
    if (element instanceof HTMLInputElement) element.type = "checkbox";
  });
  purifier.setConfig(CONFIG);
  return purifier;
}

let purifier: DOMPurify | undefined;

export function sanitizeHTML(html: string): string {
  purifier ??= preparePurifier();
  const body = purifier.sanitize(rewriteHTML(html), CONFIG);
  if (!body) return "";
  divideTexts(body);
  return body.innerHTML;
}
