/**
 * Restricted views. Extensions never get the program's own objects: a view shows the members that
 * its class lists, and keeps whatever else an extension writes beside the record, not in it.
 */

export interface ProxyMember<Subject> {
  readonly name: string;
  /** A computed value; otherwise the record's own member of that name is read. */
  readonly get?: true | ((subject: Subject) => unknown);
  /** A method: it gets the record first, then the caller's arguments. */
  // biome-ignore lint/suspicious/noExplicitAny: extensions call it with whatever they like
  readonly func?: (subject: Subject, ...args: any[]) => unknown;
  /** Without it the member is read-only; true writes the record's own member. */
  // biome-ignore lint/suspicious/noExplicitAny: extensions write whatever they like
  readonly set?: true | ((subject: Subject, value: any) => void);
  /** Takes a member of the parent class's list away. */
  readonly deleted?: boolean;
}

/** The members of a view, in order. */
export type ProxyPropertiesMap<Subject> = ReadonlyMap<PropertyKey, ProxyMember<Subject>>;

/** A class's member list: its parent's members first, then its own, which replace or remove them. */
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

/** What can't be undone or would reach the program's classes through a view. */
const keepShape = {
  getPrototypeOf: () => Object.prototype,
  setPrototypeOf: () => false,
  preventExtensions: () => false,
};

/** What extensions wrote on the views of records. */
const sideTables = new WeakMap<object, Map<PropertyKey, unknown>>();

const sideTableOf = (subject: object): Map<PropertyKey, unknown> => {
  const table = sideTables.get(subject) ?? new Map<PropertyKey, unknown>();
  sideTables.set(subject, table);
  return table;
};

/** The behaviour of the views of one class: `new Proxy(record, handler)`. */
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

/** What an extension sees of a mouse event: nothing that leads into the page. */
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
    // Writing and deleting are ignored, not refused: a strict extension would stop there.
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
