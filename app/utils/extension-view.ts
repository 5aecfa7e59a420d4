/**
 * What passes between the client and the code of extensions: extensions get restricted views of
 * records and events, and when they pass a view on to the client, it gets the record again.
 */
import { hasExtensionPermission } from "./extension-runtime";
import { isPromise } from "./promise";
import { createEventProxy, type EventView, getSubject } from "./proxy-helper";

type Convert = (value: object) => unknown;

/**
 * Contexts of menus and commands have records in their members, and in lists or objects there.
 * Trees to select from have them in groups, each of which adds two levels.
 */
const DEPTH = 6;

/** Also true for objects of a child window, which have another prototype. */
function isPlain(value: object): boolean {
  const prototype = Object.getPrototypeOf(value);
  return prototype === null || Object.getPrototypeOf(prototype) === null;
}

/** Converts a value, or the members of a list or plain object. Unchanged ones aren't copied. */
function convertDeep(value: unknown, convert: Convert, depth = DEPTH): unknown {
  if (typeof value !== "object" || value === null) return value;
  const converted = convert(value);
  if (converted !== value || depth === 0 || getSubject(value)) return converted;
  const change = (member: unknown) => convertDeep(member, convert, depth - 1);
  if (Array.isArray(value)) {
    const items = value.map(change);
    return items.some((item, index) => item !== value[index]) ? items : value;
  }
  // Elements of React refer to the whole page.
  if (!isPlain(value) || "$$typeof" in value) return value;
  const changes = Object.entries(value).flatMap(([name, member]) => {
    const changed = change(member);
    return changed === member ? [] : [[name, changed] as const];
  });
  return changes.length > 0 ? { ...value, ...Object.fromEntries(changes) } : value;
}

const isObject = (value: unknown): value is object => typeof value === "object" && value !== null;

/** React's events contain the page's own ones. */
function restrictEvent(event: EventView): EventView {
  const own = "nativeEvent" in event ? event.nativeEvent : undefined;
  return createEventProxy(isObject(own) && isEvent(own) ? own : event);
}

const isEvent = (value: object): value is EventView =>
  "preventDefault" in value && typeof value.preventDefault === "function";

/**
 * Replaces records by their restricted views, also in what a promise resolves to.
 *
 * @param showPageObject converts events and elements of the page
 */
export function hideRecords(value: unknown, showPageObject: Convert = (object) => object): unknown {
  if (isPromise(value)) return value.then((result) => hideRecords(result, showPageObject));
  return convertDeep(value, (object) => {
    if ("nodeType" in object || isEvent(object)) return showPageObject(object);
    // Extensions also get the current user as a member like any other.
    if ("memberProxy" in object) return object.memberProxy;
    if ("proxy" in object && isObject(object.proxy)) return object.proxy;
    return "plain" in object && typeof object.plain === "function" ? object.plain() : object;
  });
}

/** Only extensions that may use the page's document get its events and elements as they are. */
export const toExtension = (extension: string, value: unknown): unknown =>
  hideRecords(value, (object) => {
    if (hasExtensionPermission(extension, "window.document")) return object;
    return isEvent(object) ? restrictEvent(object) : undefined;
  });

export const fromExtension = (value: unknown): unknown =>
  convertDeep(value, (object) => getSubject(object) ?? object);
