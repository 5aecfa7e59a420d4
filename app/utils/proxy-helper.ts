/**
 * Restricted views of objects for extensions. A view only exposes the members listed for its class.
 * Other values that an extension writes are stored separately.
 */

export interface ProxyMember<Subject> {
  readonly name: string;
  /** Computes the value. True reads the object's own member. */
  readonly get?: true | ((subject: Subject) => unknown);
  /** A method. Receives the object, then the caller's arguments. */
  // biome-ignore lint/suspicious/noExplicitAny: extensions call it with whatever they like
  readonly func?: (subject: Subject, ...args: any[]) => unknown;
  /** Makes the member writable. True writes the object's own member. */
  // biome-ignore lint/suspicious/noExplicitAny: extensions write whatever they like
  readonly set?: true | ((subject: Subject, value: any) => void);
  /** Removes a member that the parent class lists. */
  readonly deleted?: boolean;
}

/** Members of a view, in order. */
export type ProxyPropertiesMap<Subject> = ReadonlyMap<PropertyKey, ProxyMember<Subject>>;

/**
 * Combines the members of a class with its parent's. Own members replace or remove inherited ones.
 */
export function createProxyPropertiesMap<Subject extends object>(
  entries: readonly (string | ProxyMember<Subject>)[],
  base: ProxyPropertiesMap<Subject> = new Map(),
): ProxyPropertiesMap<Subject> {
  const members = new Map(base);
  for (const entry of entries) {
    const member: ProxyMember<Subject> = typeof entry === "string" ? { name: entry } : entry;
    if (member.deleted) members.delete(member.name);
    else members.set(member.name, member);
  }
  return members;
}

const refuseCall = {
  apply(): never {
    throw new Error("Cannot call apply method on proxy object.");
  },
  construct(): never {
    throw new Error("Cannot call constructor on proxy object.");
  },
};

/** Operations that would expose the application's classes or couldn't be undone. */
const keepShape = {
  getPrototypeOf: () => Object.prototype,
  setPrototypeOf: () => false,
  preventExtensions: () => false,
};

/** Values that extensions have written, by object. */
const sideTables = new WeakMap<object, Map<PropertyKey, unknown>>();

const sideTableOf = (subject: object): Map<PropertyKey, unknown> => {
  const table = sideTables.get(subject) ?? new Map<PropertyKey, unknown>();
  sideTables.set(subject, table);
  return table;
};

/** Creates the proxy handler for a class: `new Proxy(object, handler)`. */
export function createProxyHandler<Subject extends object>(
  members: ProxyPropertiesMap<Subject>,
  overrides: ProxyHandler<Subject> = {},
): ProxyHandler<Subject> {
  const read = (subject: Subject, name: PropertyKey): unknown => {
    const member = members.get(name);
    if (!member) return sideTables.get(subject)?.get(name);
    const { func, get } = member;
    if (func) return (...args: readonly unknown[]) => func(subject, ...args);
    return typeof get === "function" ? get(subject) : Reflect.get(subject, name);
  };

  const write = (subject: Subject, name: PropertyKey, value: unknown): boolean => {
    const member = members.get(name);
    if (!member) sideTableOf(subject).set(name, value);
    else if (member.set === true) return Reflect.set(subject, name, value);
    else if (member.set) member.set(subject, value);
    else return false;
    return true;
  };

  const has = (subject: Subject, name: PropertyKey): boolean =>
    members.has(name) || (sideTables.get(subject)?.has(name) ?? false);

  return {
    ...refuseCall,
    ...keepShape,
    get: read,
    set: write,
    has,
    defineProperty: (subject, name, { value }) => write(subject, name, value),
    deleteProperty(subject, name) {
      if (members.has(name)) return false;
      sideTables.get(subject)?.delete(name);
      return true;
    },
    ownKeys(subject) {
      const names = [...members.keys(), ...(sideTables.get(subject)?.keys() ?? [])];
      return names.map((name) => (typeof name === "number" ? String(name) : name));
    },
    getOwnPropertyDescriptor(subject, name) {
      if (!has(subject, name)) return undefined;
      const writable = Boolean(members.get(name)?.set ?? !members.has(name));
      return { configurable: true, enumerable: true, writable, value: read(subject, name) };
    },
    ...overrides,
  };
}

/** Objects by their views. Extensions have no access to them. */
const subjects = new WeakMap<object, object>();

export function createView<Subject extends object>(
  subject: Subject,
  handler: ProxyHandler<Subject>,
): object {
  const view = new Proxy<Subject>(subject, handler);
  subjects.set(view, subject);
  return view;
}

/** Returns the object that a view belongs to. Undefined if the value isn't a view. */
export const getSubject = (view: object): object | undefined => subjects.get(view);

const EVENT_MEMBERS = [
  "clientX",
  "clientY",
  "altKey",
  "bubbles",
  "button",
  "buttons",
  "cancelable",
  "ctrlKey",
  "metaKey",
  "movementX",
  "movementY",
  "pageX",
  "pageY",
  "screenX",
  "screenY",
  "timeStamp",
  "type",
  "stopPropagation",
  "preventDefault",
] as const;

export type EventView = Pick<MouseEvent, (typeof EVENT_MEMBERS)[number]>;

const isEventMember = (name: PropertyKey): boolean =>
  EVENT_MEMBERS.some((member) => member === name);

/** A view of a mouse event without access to the page. */
export function createEventProxy(
  event: EventView,
  overrides: ProxyHandler<object> = {},
): EventView {
  const read = (name: PropertyKey): unknown => {
    if (!isEventMember(name)) return undefined;
    const value: unknown = Reflect.get(event, name);
    return typeof value === "function" ? value.bind(event) : value;
  };
  const handler: ProxyHandler<object> = {
    ...refuseCall,
    ...keepShape,
    get: (_, name) => read(name),
    // Ignored instead of refused, because refusing throws an error in strict mode.
    set: () => true,
    deleteProperty: () => true,
    defineProperty: () => false,
    has: (_, name) => isEventMember(name),
    ownKeys: () => [...EVENT_MEMBERS],
    getOwnPropertyDescriptor: (_, name) =>
      isEventMember(name)
        ? { configurable: true, enumerable: true, writable: false, value: read(name) }
        : undefined,
    ...overrides,
  };
  return new Proxy<object>({}, handler) as EventView;
}
