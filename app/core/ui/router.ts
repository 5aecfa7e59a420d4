/**
 * The route is the part of the page's address after "#". It selects the section and the object that
 * the window shows.
 */
import { getSearchParam } from "@/utils/html-helper";
import { ListenerSet, type Subscription } from "@/utils/listener-set";

type Query = Readonly<Record<string, string | number | boolean | null | undefined>>;

/** Texts and numbers are joined by slashes. An object at the end becomes the query. */
export type RouteSegment = string | number | Query | null | undefined;

export interface ParsedRoute {
  readonly route: string;
  readonly path: string;
  readonly pathList: readonly string[];
  readonly params: Readonly<Record<string, string>>;
}

type RouteListener = (route: string, previous: string) => unknown;

export function formatRoutePath(path: string): string {
  if (path.startsWith("#/")) return path;
  if (path.startsWith("#")) return `#/${path.slice(1)}`;
  return path.startsWith("/") ? `#${path}` : `#/${path}`;
}

/**
 * Characters that browsers escape automatically: quotes, angle brackets, spaces and non-ASCII
 * characters.
 */
const ESCAPED = /%(?:20|22|3c|3e|60)|(?:%[89a-f][0-9a-f])+/gi;

function unescapeText(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

export const getRoutePath = (): string => {
  const { href = "" } = globalThis.location ?? {};
  const begin = href.indexOf("#");
  return formatRoutePath(begin < 0 ? "" : href.slice(begin).replace(ESCAPED, unescapeText));
};

const stringifyQuery = (query: Query): string =>
  `?${Object.entries(query)
    .map(([key, value]) => `${key}=${encodeURIComponent(String(value))}`)
    .join("&")}`;

/** Returns the current route if there are no segments. */
export function createRoutePath(...segments: readonly RouteSegment[]): string {
  const last = segments.at(-1);
  if (segments.length === 0 || (segments.length === 1 && (last ?? null) === null)) {
    return getRoutePath();
  }
  const isQuery = typeof last === "object" && last !== null;
  const isQueryText = typeof last === "string" && last.startsWith("?");
  const query = isQuery ? stringifyQuery(last) : isQueryText ? last : "";
  const path = isQuery || isQueryText ? segments.slice(0, -1) : segments;
  return formatRoutePath(path.join("/") + query);
}

/** Returns the segments. A query is a separate element at the end. */
export function getRoutePathArray(...segments: readonly RouteSegment[]): string[] {
  const list = createRoutePath(...segments)
    .slice(2)
    .split("/");
  const last = list.at(-1) ?? "";
  if (last.indexOf("?") <= 0) return list;
  const [name = "", query = ""] = last.split("?");
  return [...list.slice(0, -1), name, `?${query}`];
}

export function parseRoutePath(...segments: readonly RouteSegment[]): ParsedRoute {
  const route = createRoutePath(...segments);
  const list = route.slice(2).split("/");
  const [name = "", query] = (list.pop() ?? "").split("?");
  const pathList = [...list, name];
  const params = query === undefined ? {} : getSearchParam(null, query);
  return { route, path: pathList.join("/"), pathList, params };
}

/** Returns whether a route begins with the pattern. "*" matches any segment, or none. */
export function isRoutePathMatchWith(
  route: string,
  ...pattern: readonly (string | number)[]
): boolean {
  const path = getRoutePathArray(route);
  return getRoutePathArray(...pattern).every(
    (segment, place) => segment === "*" || segment === path[place],
  );
}

export const isRoutePathMatch = (...pattern: readonly (string | number)[]): boolean =>
  isRoutePathMatchWith(getRoutePath(), ...pattern);

export function setRoutePath(...segments: readonly RouteSegment[]): string {
  const route = createRoutePath(...segments);
  if (route !== getRoutePath()) globalThis.location.hash = route;
  return route;
}

/** Only updated while there are listeners. */
let lastRoute = "";

const listeners = new ListenerSet<[route: string, previous: string]>(() => {
  lastRoute = getRoutePath();
  globalThis.addEventListener("hashchange", announceRoute);
  return () => globalThis.removeEventListener("hashchange", announceRoute);
});

/** Tells the listeners of a new route. The browser's event does it a little later. */
export function announceRoute(): void {
  const route = getRoutePath();
  const previous = lastRoute;
  if (route === previous) return;
  console.collapse("➜", "orangeBg", route, "orangePale");
  console.groupEnd();
  lastRoute = route;
  listeners.call(route, previous);
}

/** Like `setRoutePath`, but replaces the current entry of the browser history. */
export const replaceRoutePath = (...segments: readonly RouteSegment[]): void =>
  globalThis.location.replace(createRoutePath(...segments));

export const onRoutePathChange = (listener: RouteListener): Subscription => listeners.add(listener);
