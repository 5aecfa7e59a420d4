/**
 * Encodes messages in a compact form. A scheme lists the properties of each type, so that only
 * their values are sent.
 */
import { isNotEmptyArray } from "./check-empty";
import { isRecord } from "./is-record";
import { OptimizerError } from "./optimizer-error";

const BASE_TYPES = {
  string: { type: "string" },
  boolean: { type: "boolean", map: [false, true, null] },
  number: { type: "number" },
  array: { type: "array" },
  object: { type: "object" },
  any: { type: "any" },
} as const;

export interface SchemeEntry {
  readonly type?: string;
  readonly name?: string;
  /** Properties of an object, in the order of their encoded values. */
  readonly props?: readonly SchemeEntry[];
  /** Name of a scheme whose properties come first. */
  readonly extend?: string;
  /** Scheme of a list's elements. */
  readonly arrType?: string;
  /** Values of an enumeration. They are encoded as their index or key. */
  readonly map?: readonly unknown[] | Readonly<Record<string, unknown>>;
  readonly default?: unknown;
  readonly required?: boolean;
  readonly match?: string;
}

/** A scheme with all references resolved. */
export interface DataScheme extends SchemeEntry {
  readonly name: string;
  readonly type: string;
  /** Name of the property, which is the last part of the scheme's name. */
  readonly key: string;
  readonly props?: readonly DataScheme[];
  /** Index or key of each value in `map`. Objects are looked up by their JSON text. */
  readonly codes?: ReadonlyMap<unknown, string | number>;
  readonly pattern?: RegExp;
}

export function isJSONDataEqual(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== "object" || typeof b !== "object" || a === null || b === null) return false;
  if (Array.isArray(a) || Array.isArray(b)) {
    if (!Array.isArray(a) || !Array.isArray(b) || a.length !== b.length) return false;
    return a.every((element, index) => isJSONDataEqual(element, b[index]));
  }
  const keys = Object.keys(a);
  return (
    keys.length === Object.keys(b).length &&
    keys.every((key) => isJSONDataEqual(Reflect.get(a, key), Reflect.get(b, key)))
  );
}

/** Objects are compared by content. */
const codeKey = (value: unknown): unknown =>
  typeof value === "object" ? `json:${JSON.stringify(value)}` : value;

function createCodes(map: NonNullable<SchemeEntry["map"]>): Map<unknown, string | number> {
  const codes = new Map<unknown, string | number>();
  for (const [key, value] of Object.entries(map)) {
    const known = codeKey(value);
    if (!codes.has(known)) codes.set(known, Array.isArray(map) ? Number(key) : key);
  }
  return codes;
}

/** Converts a resolved scheme to an entry that others can extend. */
const asEntry = ({
  key,
  props,
  ...scheme
}: DataScheme): SchemeEntry & { readonly type: string } => ({
  ...scheme,
  name: key,
  props: props?.map(asEntry),
});

/** Copied, because the receiver can change the message. */
const copyDefault = (value: unknown): unknown =>
  typeof value === "object" ? structuredClone(value) : value;

const readMap = (map: NonNullable<SchemeEntry["map"]>, code: string | number): unknown =>
  Object.hasOwn(map, code) ? Reflect.get(map, code) : undefined;

export class JSONOptimizer {
  private readonly entries: Readonly<Record<string, unknown>>;
  private readonly resolved = new Map<string, DataScheme>();
  /** Names of the schemes that are being resolved, to detect cycles. */
  private readonly resolving = new Set<string>();
  private names: readonly string[] | undefined;
  private indexes: ReadonlyMap<string, number> | undefined;

  constructor(apiScheme: Readonly<Record<string, unknown>>) {
    this.entries = { ...BASE_TYPES, ...apiScheme };
  }

  get version(): unknown {
    return this.entries.$version;
  }

  get validation(): boolean {
    return this.entries.$validation === true;
  }

  get omitDefaultProps(): boolean {
    return Boolean(this.entries.$omitDefaultProps);
  }

  get encodeName(): boolean {
    return this.entries.$encodeName !== false;
  }

  encode(name: string, value: unknown, fallbackName?: string): unknown {
    const scheme = this.getDataScheme(name, fallbackName);
    if (!scheme) {
      throw new OptimizerError(
        `JSONOptimizer: Scheme mapping object of data type "${name}" is not found.`,
        { optimizer: this, originalData: value },
      );
    }
    const encoded = this.encodeWithScheme(scheme, value);
    return this.encodeName ? [name, encoded] : encoded;
  }

  encodeToJSON(name: string, value: unknown, fallbackName?: string): string {
    return JSON.stringify(this.encode(name, value, fallbackName));
  }

  /** @param name scheme for messages that don't name theirs */
  decode(data: unknown, name?: string | null, fallbackName?: string): unknown {
    const details = { optimizer: this, encodedData: data };
    let [ownName, encoded]: [unknown, unknown] = [name, data];
    if (this.encodeName) {
      if (!Array.isArray(data)) {
        throw new OptimizerError(
          'JSONOptimizer: Encoded data must be a array when use "encodeName" option.',
          details,
        );
      }
      [ownName, encoded] = data;
      if (typeof ownName === "number") ownName = this.getSchemeNameByIndex(ownName);
    }
    if (typeof ownName !== "string" || ownName === "") {
      throw new OptimizerError("JSONOptimizer: Scheme name is null on decode data.", details);
    }
    const scheme = this.getDataScheme(ownName, fallbackName);
    if (!scheme) {
      throw new OptimizerError(
        `JSONOptimizer: Scheme mapping object of data type "${ownName}" is no found.`,
        details,
      );
    }
    return this.decodeWithScheme(scheme, encoded);
  }

  decodeFromJSON(text: string, name?: string | null, fallbackName?: string): unknown {
    return this.decode(JSON.parse(text), name, fallbackName);
  }

  getSchemeNameByIndex(index: number): string | undefined {
    this.names ??= Object.keys(this.entries)
      .filter((name) => !name.startsWith("$"))
      .sort();
    return this.names[index];
  }

  getSchemeIndexByName(name: string): number | undefined {
    this.getSchemeNameByIndex(0);
    this.indexes ??= new Map(this.names?.map((known, index) => [known, index]));
    return this.indexes.get(name);
  }

  /** Returns a scheme by name, or the fallback. */
  getDataScheme(name: string, fallbackName?: string): DataScheme | undefined {
    const known = this.resolved.get(name);
    if (known) return known;
    const entry = this.findEntry(name) ?? (fallbackName && this.findEntry(fallbackName));
    if (!entry) return undefined;
    if (this.resolving.has(name)) {
      throw new OptimizerError(`JSONOptimizer: The scheme type "${name}" refers to itself.`, {
        scheme: entry,
        optimizer: this,
      });
    }
    this.resolving.add(name);
    try {
      const scheme = this.formatDataScheme(entry, name);
      this.resolved.set(name, scheme);
      return scheme;
    } finally {
      this.resolving.delete(name);
    }
  }

  formatDataScheme(entry: SchemeEntry, name: string, key = name): DataScheme {
    const { type = "" } = entry;
    const isBase = Object.hasOwn(BASE_TYPES, type) && name === type;
    const referred = isBase ? { type } : this.getReferred(type, entry, name, "referenced");
    const merged = { ...referred, ...entry };
    const props = this.mergeProps(merged, name)?.map((prop, index) => {
      if (prop.name === undefined) {
        throw new OptimizerError(
          `JSONOptimizer: One of scheme type "${name}" 's properties name(index is ${index}) is undefined.`,
          { scheme: merged, optimizer: this },
        );
      }
      return this.formatDataScheme(prop, `${name}.${prop.name}`, prop.name);
    });
    const { map, match } = merged;
    return {
      ...merged,
      name,
      key,
      type: referred.type,
      props,
      codes: map && createCodes(map),
      pattern: match === undefined ? undefined : new RegExp(match),
    };
  }

  encodeWithScheme(scheme: DataScheme, originalData: unknown): unknown {
    const value = originalData === undefined ? scheme.default : originalData;
    const fail = (message: string): never => {
      throw new OptimizerError(message, {
        scheme,
        optimizer: this,
        originalData,
        encodeData: value,
      });
    };
    const { name, type, codes } = scheme;
    if (value instanceof Date) fail(`Date type is not supported in scheme "${name}".`);
    const code = codes?.get(codeKey(value));
    if (code !== undefined) return code;
    if (this.validation) this.validate(scheme, value, fail);
    if (value === undefined || value === null) return value;
    switch (type) {
      case "object":
        return this.encodeObject(scheme, value, fail);
      case "array":
        if (value instanceof Set) return [...value];
        return isNotEmptyArray(value) ? this.encodeList(scheme, value, fail) : value;
      case "string":
      case "number":
      case "boolean":
        if (typeof value !== type) {
          fail(
            `JSONOptimizer: Value actual type "${typeof value}" is not match the type "${type}" of scheme "${name}".`,
          );
        }
        return value;
      default:
        return value;
    }
  }

  decodeWithScheme(scheme: DataScheme, encoded: unknown): unknown {
    if (encoded === undefined || encoded === null) return encoded;
    const { type, map } = scheme;
    if (map && (typeof encoded === "string" || typeof encoded === "number")) {
      const value = readMap(map, encoded);
      if (value !== undefined) return value;
    }
    switch (type) {
      case "object":
        return this.decodeObject(scheme, encoded);
      case "array":
        return this.decodeList(scheme, encoded);
      case "any":
        return encoded;
      default:
        return typeof encoded === type ? encoded : this.convert(scheme, encoded);
    }
  }

  private findEntry(name: string): SchemeEntry | undefined {
    const entry = Object.hasOwn(this.entries, name) ? this.entries[name] : undefined;
    return isRecord(entry) && !name.startsWith("$") ? entry : undefined;
  }

  private getReferred(
    type: string,
    entry: SchemeEntry,
    name: string,
    how: "referenced" | "extended",
  ): SchemeEntry & { readonly type: string } {
    const referred = this.getDataScheme(type);
    if (referred) return asEntry(referred);
    throw new OptimizerError(
      `JSONOptimizer: The scheme type "${type}" ${how} in "${name}" is not found.`,
      { scheme: entry, optimizer: this },
    );
  }

  /** Returns the properties of the extended scheme, overridden by own ones of the same name. */
  private mergeProps(scheme: SchemeEntry, name: string): readonly SchemeEntry[] | undefined {
    const { extend, props } = scheme;
    if (!extend) return props;
    const { props: inherited } = this.getReferred(extend, scheme, name, "extended");
    if (!inherited?.length || !props?.length) return props;
    const own = new Map(props.map((prop) => [prop.name, prop]));
    const known = new Set(inherited.map((prop) => prop.name));
    return [
      ...inherited.map((prop) => own.get(prop.name) ?? prop),
      ...props.filter((prop) => !known.has(prop.name)),
    ];
  }

  private validate(
    { name, required, pattern }: DataScheme,
    value: unknown,
    fail: (message: string) => never,
  ): void {
    if (value === undefined) {
      if (required) fail(`JSONOptimizer: Data value of scheme type "${name}" is required.`);
      return;
    }
    if (!pattern) return;
    const text = typeof value === "object" ? JSON.stringify(value) : String(value);
    if (value === null || !pattern.test(text)) {
      fail(`JSONOptimizer: Data value of scheme type "${name}" is not match regex rule.`);
    }
  }

  private encodeObject(
    scheme: DataScheme,
    value: unknown,
    fail: (message: string) => never,
  ): unknown[] {
    const props = scheme.props ?? [];
    if (props.length === 0) fail(noProps(scheme));
    const read = ({ key }: DataScheme): unknown => Reflect.get(Object(value), key);
    const list = props.map((prop) => this.encodeWithScheme(prop, read(prop)));
    if (!this.omitDefaultProps) return list;
    const last = props.findLastIndex((prop) => {
      const own = read(prop);
      return own !== undefined && !isJSONDataEqual(own, prop.default);
    });
    return last < 0 ? list : list.slice(0, last + 1);
  }

  private encodeList(
    scheme: DataScheme,
    values: readonly unknown[],
    fail: (message: string) => never,
  ): unknown[] {
    const element = this.getElementScheme(scheme, fail);
    return values.map((value) => this.encodeWithScheme(element, value));
  }

  private getElementScheme(
    { arrType, name }: DataScheme,
    fail: (message: string) => never,
  ): DataScheme {
    if (!arrType) {
      return fail(
        `JSONOptimizer: Array type name(arrType) cannot be empty in data type scheme "${name}" which is array type.`,
      );
    }
    return (
      this.getDataScheme(arrType) ??
      fail(
        `JSONOptimizer: Array type scheme is not found in data type scheme "${name}" which is array type.`,
      )
    );
  }

  private decodeObject(scheme: DataScheme, encoded: unknown): Record<string, unknown> {
    if (!Array.isArray(encoded)) throw this.refuse(notAList(scheme), scheme, encoded);
    const { props = [] } = scheme;
    if (props.length === 0) throw this.refuse(noProps(scheme), scheme, encoded);
    const decoded: Record<string, unknown> = {};
    const { length } = encoded;
    for (let index = 0; index < props.length; index++) {
      const prop = props[index] as DataScheme;
      const value =
        index < length ? this.decodeWithScheme(prop, encoded[index]) : copyDefault(prop.default);
      if (value !== undefined) decoded[prop.key] = value;
    }
    return decoded;
  }

  private decodeList(scheme: DataScheme, encoded: unknown): unknown[] {
    if (!Array.isArray(encoded)) throw this.refuse(notAList(scheme), scheme, encoded);
    if (encoded.length === 0) return encoded;
    const element = this.getElementScheme(scheme, (message) => {
      throw this.refuse(message, scheme, encoded);
    });
    return encoded.map((value) => this.decodeWithScheme(element, value));
  }

  /** Converts a simple value whose type differs from the scheme's. */
  private convert(scheme: DataScheme, encoded: unknown): unknown {
    const { name, type } = scheme;
    console.warn(
      `JSONOptimizer: Encoded data type "${typeof encoded}" not match the scheme "${name}" type "${type}".`,
    );
    if (type === "string") return String(encoded);
    if (type === "number") {
      if (typeof encoded !== "string") return scheme.default;
      return encoded === "" ? 0 : Number.parseFloat(encoded);
    }
    if (typeof encoded === "number") return encoded > 0;
    if (typeof encoded === "string") return ["1", "true"].includes(encoded.toLowerCase());
    return scheme.default;
  }

  private refuse(message: string, scheme: DataScheme, encodedData: unknown): OptimizerError {
    return new OptimizerError(message, { scheme, optimizer: this, encodedData });
  }
}

const notAList = ({ name }: DataScheme): string =>
  `JSONOptimizer: Encoded data is not an array with scheme "${name}".`;

const noProps = ({ name }: DataScheme): string =>
  `JSONOptimizer: Properties scheme array is empty in data type scheme "${name}".`;
