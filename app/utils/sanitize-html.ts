/**
 * Sanitises all HTML that is inserted into a page. Keeps what Markdown and the client produce, and
 * other elements and attributes of plain texts. The rest is replaced by its text.
 */
import createPurifier, { type Config, type DOMPurify } from "dompurify";
import { leadsToOtherMachine } from "./foreign-address";
import { limitMarkup } from "./limit-markup";
import { tameMarkup } from "./parse-html";

const ELEMENTS =
  "a abbr address article aside b big blockquote br button center cite code dd del div dl dt em figcaption figure font footer h1 h2 h3 h4 h5 h6 header hr i img input ins kbd li main mark nav ol p pre rp rt ruby s samp section small span strike strong sub sup table tbody td tfoot th thead tr tt u ul var wbr";
/** These are removed with their content. */
const WITHOUT_TEXT = "iframe math noscript script style svg template title";
/** The sanitiser moves the content of all others, which takes seconds if there are thousands. */
const OTHER = new RegExp(
  `(</?)(?!(?:${`${ELEMENTS} ${WITHOUT_TEXT}`.replaceAll(" ", "|")})[\\s/>])[a-z][^\\s/>]*`,
  "gi",
);
const MANY_TAGS = 500;
/** Also data attributes. */
const ATTRIBUTES =
  "align alt checked class color colspan disabled height href rowspan src start style title type valign width";

const CONFIG = {
  ALLOWED_TAGS: ["#text", ...ELEMENTS.split(" ")],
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

/** Properties that neither affect other elements nor take long to draw. */
const ALLOWED_STYLES: ReadonlySet<string> = new Set([
  "background-color",
  "color",
  "contain-intrinsic-height",
  "font-size",
  "font-style",
  "font-weight",
  "height",
  "text-align",
  "text-decoration-line",
  "vertical-align",
  "white-space-collapse",
  "width",
]);

function cleanStyle(element: HTMLElement): void {
  for (const name of Array.from(element.style)) {
    if (!ALLOWED_STYLES.has(name)) element.style.removeProperty(name);
  }
  if (element.style.length === 0) element.removeAttribute("style");
}

function preparePurifier(): DOMPurify {
  const purifier = createPurifier(window);
  purifier.addHook("uponSanitizeAttribute", (element, attribute) => {
    // Larger cells would take long to lay out. 0 is the rest of the table.
    if (/span$/.test(attribute.attrName)) attribute.keepAttr = /^[1-9]$/.test(attribute.attrValue);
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
    if (element instanceof HTMLElement && element.hasAttribute("style")) cleanStyle(element);
  });
  purifier.setConfig(CONFIG);
  return purifier;
}

let purifier: DOMPurify | undefined;

export function sanitizeHTML(html: string): string {
  purifier ??= preparePurifier();
  const tame = tameMarkup(html);
  const hasMany = tame.split("<", MANY_TAGS + 1).length > MANY_TAGS;
  const body = purifier.sanitize(hasMany ? tame.replace(OTHER, "$1span") : tame, CONFIG);
  if (!body) return "";
  limitMarkup(body);
  return body.innerHTML;
}
