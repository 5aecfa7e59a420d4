import { parseValue } from "./parse-value";

/** Functions are asked for their answer, so handlers, which act, are none of the values. */
type ClassCondition = string | number | boolean | null | undefined | (() => boolean);
type ClassRecord = { readonly [name: string]: ClassCondition };
export type ClassItem =
  string | number | boolean | null | undefined | ClassRecord | readonly ClassItem[];

const isSet = (value: unknown): boolean => Boolean(typeof value === "function" ? value() : value);

const isClassList = (item: ClassItem): item is readonly ClassItem[] => Array.isArray(item);

function toClassNames(item: ClassItem): string {
  if (typeof item === "string") return item;
  if (typeof item !== "object" || item === null) return "";
  if (isClassList(item)) return classes(...item);
  return Object.entries(item)
    .filter(([, value]) => isSet(value))
    .map(([name]) => name)
    .join(" ");
}

/** Joins class names; a record gives the names whose value holds. */
export function classes(...items: readonly ClassItem[]): string {
  return items.map(toClassNames).filter(Boolean).join(" ");
}

export const rem = (size: number, base = 20): string => `${size / base}rem`;

/** A parameter of the page's address, or all of them. */
export function getSearchParam(name: string, query?: string): string;
export function getSearchParam(name?: null, query?: string): Record<string, string>;
export function getSearchParam(
  name?: string | null,
  query = location.search,
): string | Record<string, string> {
  const params = new URLSearchParams(query);
  return name ? (params.get(name) ?? "") : Object.fromEntries(params);
}

/** Reads the values of parameters as JSON where they parse. */
export const parseSearchParams = (
  params: Readonly<Record<string, string>>,
): Record<string, unknown> =>
  Object.fromEntries(Object.entries(params).map(([name, value]) => [name, parseValue(value)]));

type SearchValue = string | number | boolean | null;

export function stringifySearchParams(
  params:
    | string
    | readonly (readonly [string, SearchValue])[]
    | Readonly<Record<string, SearchValue>>,
): string {
  if (typeof params === "string") return params;
  const pairs: readonly (readonly [string, SearchValue])[] = Array.isArray(params)
    ? params
    : Object.entries(params);
  return new URLSearchParams(pairs.map(([name, value]) => [name, String(value)])).toString();
}

/** Removes tags. For the text of trusted HTML only: it makes nothing safe. */
export const strip = (html: string): string => html.replace(/<[^>]*>/g, "");

const MARKUP: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  "\u00a0": "&nbsp;",
  '"': "&quot;",
  "'": "&#39;",
};

const toEntity = (character: string): string => MARKUP[character] ?? character;

/** Makes a text safe as the content of an element. Keeps quotes: not for attributes. */
export const escapeHTML = (text: string): string =>
  text.replace(/[&<>\u00a0]/g, toEntity).replace(/\r\n?|\n/g, "<br>");

/** Makes a text safe as an attribute's value and as the content of preformatted text. */
export const escapeAttribute = (text: string): string => text.replace(/[&<>"']/g, toEntity);

const WEB_URL = /^https?:\/\/[-+&@#/%=~_|\w?!:,.;\u4e00-\u9fa5]*[-+&@#/%=~_|\w\u4e00-\u9fa5]$/i;
const LOCAL_URL = /^file:\/\/[-+&@#/%=~_|\w?!:,.;\u4e00-\u9fa5]*[-+&@#/%=~_|\w\u4e00-\u9fa5]$/i;

export const isWebUrl = (value: unknown): value is string =>
  typeof value === "string" && WEB_URL.test(value);

/** Also links with signs that no bare address in a text may have, such as "(" or "é". */
export const isWebAddress = (url: string): boolean =>
  isWebUrl(url) || (/^https?:\/\//i.test(url) && URL.canParse(url));

export const isLocalUrl = (value: unknown): value is string =>
  typeof value === "string" && LOCAL_URL.test(value);

/**
 * Addresses in text that may have been escaped already: "&amp;" is a part of the address, other
 * entities end it.
 */
const ADDRESS = (() => {
  const single = "(?!&(?:amp|lt|gt|nbsp|quot|#39);)";
  const last = `(?:&amp;|${single}[-+&@#/%=~_|$'\\w\\u4e00-\\u9fa5])`;
  const inner = `(?:&amp;|${single}[-+&@#/%=~_|$'\\w\\u4e00-\\u9fa5?!:,.;()])`;
  return new RegExp(`(?:https?://|www\\.)${inner}*${last}`, "gi");
})();

/** Makes links of the web addresses in a text. Escape the text first where it isn't trusted. */
export const linkify = (text = ""): string =>
  text.replace(ADDRESS, (address) => {
    const target = /^https?:\/\//i.test(address) ? address : `http://${address}`;
    return `<a href="${target}">${address}</a>`;
  });

const idFor = (address: string): string =>
  `${encodeURIComponent(address).replaceAll("%", "_")}__${Math.floor(Math.random() * 100_000)}`;

/** Loads a script into the page, once for each id. */
export function appendScript(address: string, id = idFor(address)): string {
  const present = document.getElementById(id);
  const script = present instanceof HTMLScriptElement ? present : document.createElement("script");
  if (script.getAttribute("src") !== address) script.src = address;
  if (!present) {
    script.id = id;
    document.body.append(script);
  }
  return id;
}

/** Loads a stylesheet into the page, once for each id. */
export function appendStyleFile(address: string, id = idFor(address)): string {
  const present = document.getElementById(id);
  const link = present instanceof HTMLLinkElement ? present : document.createElement("link");
  if (link.getAttribute("href") !== address) link.href = address;
  if (!present) {
    link.id = id;
    link.rel = "stylesheet";
    document.body.append(link);
  }
  return id;
}

export interface ScrollOptions {
  /** Leave an element alone that is in view already. */
  readonly ifNeed?: boolean;
  /** Let a surrounding scroll list do it. */
  readonly checkScrollList?: boolean;
  readonly behavior?: ScrollBehavior;
  readonly block?: ScrollLogicalPosition;
  readonly inline?: ScrollLogicalPosition;
}

/** Only some engines have it. */
interface ScrollsIfNeeded {
  scrollIntoViewIfNeeded(centered?: boolean): void;
}

const scrollsIfNeeded = (element: object): element is ScrollsIfNeeded =>
  "scrollIntoViewIfNeeded" in element;

/** Answers whether a scroll was asked for. */
export function scrollIntoView(
  element: Element | null | undefined,
  options: ScrollOptions | boolean = {},
): boolean {
  if (!element) return false;
  const {
    ifNeed = true,
    checkScrollList = true,
    behavior = "auto",
    block = "nearest",
    inline = "nearest",
  } = typeof options === "boolean" ? { behavior: options ? "smooth" : "auto" } : options;
  const list = checkScrollList ? element.closest(".scroll-list") : null;
  if (list) {
    const detail = ["scrollToElement", element, { behavior, block, ifNeed }];
    list.dispatchEvent(new CustomEvent("scrolllist", { bubbles: true, detail }));
  } else if (ifNeed && scrollsIfNeeded(element)) {
    element.scrollIntoViewIfNeeded(block === "center");
  } else {
    element.scrollIntoView({ behavior, block, inline });
  }
  return true;
}

const htmlHelper = {
  classes,
  rem,
  getSearchParam,
  stringifySearchParams,
  strip,
  escapeHTML,
  isWebUrl,
  linkify,
  appendScript,
  appendStyleFile,
};

export default htmlHelper;
