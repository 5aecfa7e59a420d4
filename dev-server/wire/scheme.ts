/**
 * The compact form of messages. An object becomes a list of its values in a fixed order, a value of
 * an enumeration its index or key, and a message the pair [name of its scheme, value].
 */
export interface DataScheme {
  /**
   * Either a basic type or the name of another entry, whose properties and map are then taken
   * over.
   */
  type: string;
  name?: string;
  props?: readonly DataScheme[];
  extend?: string;
  arrType?: string;
  /**
   * In a list, a value is sent as its index; in a record, as its key.
   */
  map?: readonly unknown[] | Readonly<Record<string, unknown>>;
  default?: unknown;
}

export type ApiScheme = Readonly<Record<string, DataScheme | string | boolean>>;

const BASE: Record<string, DataScheme> = {
  string: { type: "string" },
  boolean: { type: "boolean", map: [false, true, null] },
  number: { type: "number" },
  array: { type: "array" },
  object: { type: "object" },
  any: { type: "any" },
};

export class SchemeCoder {
  private readonly entries: Record<string, DataScheme>;
  private readonly names: string[];
  /**
   * Filled on first use. Entries don't change after construction, so nothing here becomes stale.
   */
  private readonly resolved = new Map<string, DataScheme>();
  private readonly omitsDefaults: boolean;

  constructor(scheme: ApiScheme) {
    const own = Object.entries(scheme).filter(([name]) => !name.startsWith("$"));
    this.entries = { ...BASE, ...(Object.fromEntries(own) as Record<string, DataScheme>) };
    // The position in this sorted list is the scheme's number on the wire. Both ends must
    // therefore hold the same set of names: adding `chat` moves all names that sort after it by
    // one.
    this.names = Object.keys(this.entries).sort();
    this.omitsDefaults = scheme.$omitDefaultProps === true;
  }

  /**
   * Returns the pair of scheme and encoded value. `byIndex` gives the scheme's index, not its name.
   */
  encode(name: string, fallback: string, value: unknown, byIndex: boolean): unknown[] {
    // The pair carries the name that was really used, so the receiver decodes with the fallback as
    // well.
    const known = name in this.entries ? name : fallback;
    const encoded = this.encodeValue(this.scheme(known), value);
    return [byIndex ? this.names.indexOf(known) : known, encoded];
  }

  decode(message: readonly unknown[], fallback: string): unknown {
    const [name, value] = message;
    // A number outside the list gives undefined and ends in the error below, whereas an unknown
    // name is decoded with the fallback.
    const known = typeof name === "number" ? this.names[name] : name;
    if (typeof known !== "string") throw new Error("a message names its scheme");
    return this.decodeValue(this.scheme(known in this.entries ? known : fallback), value);
  }

  /**
   * The result is kept after resolving, so types and `extend` must not form a cycle. Element types
   * of arrays are looked up later, while coding, and may refer back to their own scheme.
   */
  private scheme(name: string): DataScheme {
    const kept = this.resolved.get(name);
    if (kept) return kept;
    const entry = this.entries[name];
    if (!entry) throw new Error(`no scheme named ${name}`);
    const scheme = this.resolve(entry, name);
    this.resolved.set(name, scheme);
    return scheme;
  }

  private resolve(entry: DataScheme, name: string): DataScheme {
    // A basic type names itself, which ends the recursion. Properties get a dotted name such as
    // "message.type", so their type is looked up.
    const base = entry.type === name ? undefined : this.scheme(entry.type);
    // The entry's own keys win, except `type`, which becomes the basic one: a property whose type
    // is `chat` ends up as "object" with the props of `chat`.
    const own = { ...base, ...entry, type: base?.type ?? entry.type };
    const inherited = entry.extend ? (this.scheme(entry.extend).props ?? []) : [];
    const props = (entry.props ?? []).map((prop) => this.resolve(prop, `${name}.${prop.name}`));
    if (inherited.length === 0 && props.length === 0) return own;
    // A redefined property stays at its inherited position and new ones follow, so the positions
    // of the extended scheme remain valid.
    const merged = inherited.map((prop) => props.find(({ name }) => name === prop.name) ?? prop);
    const added = props.filter((prop) => !inherited.some(({ name }) => name === prop.name));
    return { ...own, props: [...merged, ...added] };
  }

  private encodeValue(scheme: DataScheme, given: unknown): unknown {
    // The default replaces undefined but not null, which is a value of its own.
    const value = given === undefined ? scheme.default : given;
    // Comes before the test for null because a map can contain null: for a boolean, null is sent
    // as 2. A value that isn't in the map continues below and is sent as it is.
    if (scheme.map) {
      const text = JSON.stringify(value);
      const found = Object.entries(scheme.map).find(([, entry]) => JSON.stringify(entry) === text);
      if (found) return Array.isArray(scheme.map) ? Number(found[0]) : found[0];
    }
    if (value === undefined || value === null) return value;
    if (scheme.type === "object") {
      const record = value as Record<string, unknown>;
      const props = scheme.props ?? [];
      const list = props.map((prop) => this.encodeValue(prop, record[prop.name ?? ""]));
      if (!this.omitsDefaults) return list;
      // Finds the last property that differs from its default, since the tail behind it can be
      // dropped. With `responsePack`, { method: "x", rid: "1", data: 5 } becomes ["x", "1", 0, 5]:
      // the omitted `result` in between still needs its place and is sent as the index of
      // "success".
      const last = props.findLastIndex((prop) => {
        const own = record[prop.name ?? ""];
        return own !== undefined && JSON.stringify(own) !== JSON.stringify(prop.default);
      });
      // If all properties have their defaults, the whole list is sent.
      return last < 0 ? list : list.slice(0, last + 1);
    }
    if (scheme.type === "array" && Array.isArray(value) && scheme.arrType) {
      const element = this.scheme(scheme.arrType);
      return value.map((item) => this.encodeValue(element, item));
    }
    return value;
  }

  private decodeValue(scheme: DataScheme, encoded: unknown): unknown {
    if (encoded === undefined || encoded === null) return encoded;
    if (scheme.map && (typeof encoded === "string" || typeof encoded === "number")) {
      const entry = (scheme.map as Record<string, unknown>)[encoded];
      if (entry !== undefined) return entry;
    }
    if (scheme.type === "object") {
      if (!Array.isArray(encoded)) throw new Error(`${scheme.name ?? "an object"} is not a list`);
      // A list that ends early gets defaults for the rest, but a null inside it stays null.
      // Properties that are still undefined are left out of the object below.
      const values = (scheme.props ?? []).map((prop, at) => [
        prop.name,
        at < encoded.length ? this.decodeValue(prop, encoded[at]) : prop.default,
      ]);
      return Object.fromEntries(values.filter(([, value]) => value !== undefined));
    }
    if (scheme.type === "array" && Array.isArray(encoded) && scheme.arrType) {
      const element = this.scheme(scheme.arrType);
      return encoded.map((item) => this.decodeValue(element, item));
    }
    return encoded;
  }
}
