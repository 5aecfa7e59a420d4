/**
 * Sanitises all HTML that is inserted into a page. Removes scripts, event handlers and markup that
 * could cover or block the window. Keeps the client's own links ("krt:…", "!…", "|…", "@#12"),
 * classes, data attributes and pictures.
 */
import createPurifier, { type Config, type DOMPurify } from "dompurify";
import { leadsToOtherMachine } from "./foreign-address";
import { divideTexts, limitMarkup, readLines } from "./limit-markup";
import { hasTooManyTags, parseText, tameMarkup } from "./parse-html";

const CONFIG = {
  // SVG and MathML can take minutes to lay out.
  USE_PROFILES: { html: true },
  ALLOWED_URI_REGEXP:
    /^(?:(?:https?|ftp|mailto|tel|callto|sms|xmpp|krt|blob):|[^a-z]|[a-z+.-]+(?:[^a-z+.:-]|$))/i,
  // Links of image maps would bypass the window's link handling.
  FORBID_TAGS: ["style", "form", "area"],
  FORBID_ATTR: [
    "srcset",
    // Pictures whose size can't be checked before they are drawn.
    "background",
    "poster",
    "autoplay",
    // These could cover the window or activate its controls.
    "popover",
    "popovertarget",
    "commandfor",
    "for",
  ],
  // Prefixes ids, so that they can't match the window's own.
  SANITIZE_NAMED_PROPS: true,
  RETURN_DOM: true,
} as const satisfies Config;

const MEDIA_TAGS: ReadonlySet<string> = new Set(["IMG", "VIDEO", "AUDIO", "SOURCE", "TRACK"]);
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
    if (!ADDRESS_ATTRIBUTES.has(attribute.attrName)) return;
    const address = attribute.attrValue.replace(IGNORED_IN_ADDRESSES, "");
    const isMedia = MEDIA_TAGS.has(element.nodeName);
    const isForeign = attribute.attrName === "src" && !isMedia;
    if (isForeign || leadsToOtherMachine(address) || RUNS_CODE.test(address)) {
      attribute.keepAttr = false;
    } else if (/^file:/i.test(address) && isMedia) {
      // Downloaded pictures are shown from their file.
      attribute.forceKeepAttr = true;
    }
  });
  purifier.addHook("afterSanitizeAttributes", (element) => {
    if (element instanceof HTMLElement && element.hasAttribute("style")) cleanStyle(element);
  });
  purifier.setConfig(CONFIG);
  return purifier;
}

let purifier: DOMPurify | undefined;

/** Keeps line breaks without an element for each of them. */
function toText(html: string): string {
  const { body } = parseText(html);
  body.textContent = readLines(body);
  divideTexts(body);
  return `<span style="white-space-collapse: preserve;">${body.innerHTML}</span>`;
}

export function sanitizeHTML(html: string): string {
  if (hasTooManyTags(html)) return toText(html);
  purifier ??= preparePurifier();
  const body = purifier.sanitize(tameMarkup(html), CONFIG);
  if (!body) return "";
  limitMarkup(body);
  return body.innerHTML;
}
