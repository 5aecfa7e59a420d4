import { parseValue } from "./parse-value";

/** Functions are called for their result, so event handlers aren't allowed here. */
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

/** Joins class names. Of a record, it takes the names whose values are truthy. */
export function classes(...items: readonly ClassItem[]): string {
  return items.map(toClassNames).filter(Boolean).join(" ");
}

export const rem = (size: number, base = 20): string => `${size / base}rem`;

/** Returns a query parameter, or all of them. */
export function getSearchParam(name: string, query?: string): string;
export function getSearchParam(name?: null, query?: string): Record<string, string>;
export function getSearchParam(
  name?: string | null,
  query = location.search,
): string | Record<string, string> {
  const params = new URLSearchParams(query);
  return name ? (params.get(name) ?? "") : Object.fromEntries(params);
}

/** Parses the values of parameters as JSON where possible. */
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

/** Removes tags. Only for trusted HTML: the result isn't safe to insert. */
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

/** Escapes a text as element content. Doesn't escape quotes, so it isn't safe in attributes. */
export const escapeHTML = (text: string): string =>
  text.replace(/[&<>\u00a0]/g, toEntity).replace(/\r\n?|\n/g, "<br>");

/** Escapes a text for attributes and preformatted elements. */
export const escapeAttribute = (text: string): string => text.replace(/[&<>"']/g, toEntity);

const WEB_URL = /^https?:\/\/[-+&@#/%=~_|\w?!:,.;\u4e00-\u9fa5]*[-+&@#/%=~_|\w\u4e00-\u9fa5]$/i;
const LOCAL_URL = /^file:\/\/[-+&@#/%=~_|\w?!:,.;\u4e00-\u9fa5]*[-+&@#/%=~_|\w\u4e00-\u9fa5]$/i;

export const isWebUrl = (value: unknown): value is string =>
  typeof value === "string" && WEB_URL.test(value);

/** Also accepts characters that aren't recognised in running text, such as "(" or "é". */
export const isWebAddress = (url: string): boolean =>
  isWebUrl(url) || (/^https?:\/\//i.test(url) && URL.canParse(url));

export const isLocalUrl = (value: unknown): value is string =>
  typeof value === "string" && LOCAL_URL.test(value);

/** Matches web addresses in escaped text: "&amp;" belongs to the address, other entities end it. */
const ADDRESS = (() => {
  const single = "(?!&(?:amp|lt|gt|nbsp|quot|#39);)";
  // Without a sign between them, it is the next word: Chinese has no spaces.
  const chinese = "(?<![a-z\\d])[\\u4e00-\\u9fa5]";
  // It must have been opened in the address, too.
  const bracket = "\\)(?<=/[^\\s()]*\\([^\\s()]*\\))";
  const last = `(?:&amp;|${single}[-+&@#/%=~_|$\\w]|${chinese}|${bracket})`;
  const inner = `(?:&amp;|${single}[-+&@#/%=~_|$'\\w?!:,.;()]|${chinese})`;
  return new RegExp(`(?:https?://|www\\.)${inner}*${last}`, "gi");
})();

/** Turns web addresses into links. Doesn't escape the text. */
export const linkify = (text = ""): string =>
  text.replace(ADDRESS, (address) => {
    const target = /^https?:\/\//i.test(address) ? address : `http://${address}`;
    return `<a href="${target}">${address}</a>`;
  });

const idFor = (address: string): string =>
  `${encodeURIComponent(address).replaceAll("%", "_")}__${Math.floor(Math.random() * 100_000)}`;

/** Adds a script to the page, once per id. */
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

/** Adds a stylesheet to the page, once per id. */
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
  /** Doesn't scroll if the element is visible already. */
  readonly ifNeed?: boolean;
  /** Scrolls through the surrounding scroll list, if there is one. */
  readonly checkScrollList?: boolean;
  readonly behavior?: ScrollBehavior;
  readonly block?: ScrollLogicalPosition;
  readonly inline?: ScrollLogicalPosition;
  /** Distance to the edge of the scroll list. */
  readonly offset?: number;
}

interface ScrollsIfNeeded {
  scrollIntoViewIfNeeded(centered?: boolean): void;
}

const scrollsIfNeeded = (element: object): element is ScrollsIfNeeded =>
  "scrollIntoViewIfNeeded" in element;

/** Returns false if there is no element. */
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
    offset,
  } = typeof options === "boolean" ? { behavior: options ? "smooth" : "auto" } : options;
  const detail = ["scrollToElement", element, { behavior, block, ifNeed, offset }];
  const list = checkScrollList ? element.closest(".scroll-list") : null;
  if (list) {
    list.dispatchEvent(new CustomEvent("scrolllist", { bubbles: true, detail }));
    return true;
  }
  if (ifNeed && scrollsIfNeeded(element)) element.scrollIntoViewIfNeeded(block === "center");
  else element.scrollIntoView({ behavior, block, inline });
  // A list that scrolls natively would otherwise restore its last position.
  const nativeList = element.closest(".scroll-list-classic-container");
  nativeList?.dispatchEvent(new CustomEvent("scrolllist", { detail }));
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
