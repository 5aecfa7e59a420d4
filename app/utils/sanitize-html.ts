/**
 * Everything that enters a page as HTML goes through here: no scripts, no event handlers, no
 * addresses that run code, nothing that restyles or covers the rest of the window. The client's own
 * links ("krt:…", "!…", "|…", "@#12"), classes, data attributes and pictures stay.
 */
import createPurifier, { type Config, type DOMPurify } from "dompurify";
import { closeFormatting } from "./parse-html";

const CONFIG: Config = {
  ALLOWED_URI_REGEXP:
    /^(?:(?:https?|ftp|mailto|tel|callto|sms|xmpp|krt|blob):|[^a-z]|[a-z+.-]+(?:[^a-z+.:-]|$))/i,
  // The window doesn't follow links of image maps, nor those in drawings that are written the old way:
  // a middle click would open them in a bare browser window.
  FORBID_TAGS: ["style", "form", "area"],
  FORBID_ATTR: [
    "xlink:href",
    "srcset",
    // Sound that nobody has asked for.
    "autoplay",
    // What a click would lay over the window, or do to one of its own controls.
    "popover",
    "popovertarget",
    "commandfor",
    "for",
  ],
  // No id of theirs is one of the window's.
  SANITIZE_NAMED_PROPS: true,
};

const PICTURE_TAGS: ReadonlySet<string> = new Set(["IMG", "VIDEO", "AUDIO", "SOURCE", "TRACK"]);
const ADDRESS_ATTRIBUTES: ReadonlySet<string> = new Set([
  "src",
  "href",
  "poster",
  "background",
  "data-url",
]);

/** The parser of addresses ignores blanks and control characters. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is looked for
const IGNORED_IN_ADDRESSES = /[\u0000-\u0020]/g;

/** On Windows, asking for a file of a foreign machine hands it the user's log-in. */
const LEADS_TO_OTHER_MACHINE = /^(?:file:)?[\\/]{2}(?![\\/][^\\/%])/i;

export const leadsToOtherMachine = (address: string): boolean =>
  LEADS_TO_OTHER_MACHINE.test(address.replace(IGNORED_IN_ADDRESSES, ""));

const RUNS_CODE = /^(?:javascript|vbscript|data(?!:image\/)):/i;

/** Styles that reach out of their element's place or fetch something. */
const FOREIGN_STYLE = /url\(|image-set\(|expression\(|^(?:fixed|absolute|sticky)$/i;

function cleanStyle(style: CSSStyleDeclaration): void {
  for (const name of Array.from(style)) {
    if (FOREIGN_STYLE.test(style.getPropertyValue(name))) style.removeProperty(name);
  }
}

const hasStyle = (element: object): element is ElementCSSInlineStyle => "style" in element;

function preparePurifier(): DOMPurify {
  const purifier = createPurifier(window);
  purifier.addHook("uponSanitizeAttribute", (element, attribute) => {
    if (!ADDRESS_ATTRIBUTES.has(attribute.attrName)) return;
    const address = attribute.attrValue.replace(IGNORED_IN_ADDRESSES, "");
    if (leadsToOtherMachine(address) || RUNS_CODE.test(address)) {
      attribute.keepAttr = false;
    } else if (/^file:/i.test(address) && PICTURE_TAGS.has(element.nodeName)) {
      // Pictures that were downloaded before are shown from their file.
      attribute.forceKeepAttr = true;
    }
  });
  purifier.addHook("afterSanitizeAttributes", (element) => {
    if (element.hasAttribute("style") && hasStyle(element)) cleanStyle(element.style);
  });
  return purifier;
}

let purifier: DOMPurify | undefined;

export function sanitizeHTML(html: string): string {
  purifier ??= preparePurifier();
  return purifier.sanitize(closeFormatting(html), CONFIG);
}
