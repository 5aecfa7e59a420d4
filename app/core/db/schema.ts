import { isNullish } from "@/utils/check-empty";
import { toMilliseconds } from "@/utils/date-helper";
import { limitName, withoutTurningMarks } from "@/utils/string-helper";

const FIELD_TYPES = [
  "int",
  "float",
  "string",
  "boolean",
  "object",
  "array",
  "set",
  "timestamp",
  "datetime",
  "json",
  "any",
] as const;
export type FieldType = (typeof FIELD_TYPES)[number];

export interface FieldSpec {
  readonly type?: FieldType;
  readonly primaryKey?: boolean;
  /** Adds an index for the field, or prevents it if false. */
  readonly indexed?: boolean;
  readonly unique?: boolean;
  /** Default for missing values. Only for the types "object" and "any". */
  readonly defaultValue?: unknown;
  /** Replaces the conversion when the field is read. `this` is the record. */
  getter?(this: object, name: string): unknown;
  /** Replaces the conversion when the field is written. The result is stored. */
  setter?(this: object, value: unknown, entity: object): unknown;
  /** Only documents the default; the schema ignores it. */
  readonly default?: unknown;
}

export type Fields = Readonly<Record<string, FieldSpec>>;

/** Types of converted values. */
interface ValueByType {
  int: number;
  float: number;
  string: string | null | undefined;
  boolean: boolean;
  object: unknown;
  array: unknown[];
  set: Set<unknown>;
  timestamp: number | undefined;
  datetime: Date;
  json: unknown;
  any: unknown;
}

/** Types of a record's values by field name. */
export type ValuesOf<S extends Schema> = {
  [Name in keyof S["schema"]]: S["schema"][Name] extends { readonly type: infer Type }
    ? Type extends FieldType
      ? ValueByType[Type]
      : unknown
    : unknown;
};

const pieces = (text: string): string[] => text.split(",");

const orZero = (value: number): number => (Number.isNaN(value) ? 0 : value);

function toTimestamp(value: unknown): unknown {
  if (value === undefined) return value;
  return toMilliseconds(typeof value === "string" ? Date.parse(value) : Number(value));
}

function toSet(value: unknown): Set<unknown> {
  if (value instanceof Set) return value;
  if (isNullish(value)) return new Set();
  if (typeof value === "string") return new Set(pieces(value).filter((piece) => piece !== ""));
  const isCollection = typeof value === "object" && value !== null && Symbol.iterator in value;
  return new Set(isCollection ? (value as Iterable<unknown>) : [value]);
}

function toList(value: unknown): unknown[] {
  if (Array.isArray(value)) return value;
  if (isNullish(value)) return [];
  return typeof value === "string" ? pieces(value) : [value];
}

function toDate(value: unknown): Date {
  if (value instanceof Date) return value;
  if (value === undefined) return new Date(Number.NaN);
  return new Date(typeof value === "string" ? value : Number(value));
}

function parseJSON(value: unknown): unknown {
  if (typeof value !== "string") return value;
  try {
    return JSON.parse(value);
  } catch {
    return null;
  }
}

const CONVERSIONS: Readonly<Record<FieldType, (value: unknown) => unknown>> = {
  int: (value) =>
    typeof value === "number" ? orZero(value) : orZero(Number.parseInt(`${value}`, 10)),
  float: (value) => (typeof value === "number" ? value : Number.parseFloat(`${value}`)),
  string: (value) => (isNullish(value) || typeof value === "string" ? value : String(value)),
  boolean: (value) =>
    typeof value === "string" ? ["1", "true", "yes"].includes(value) : Boolean(value),
  object: (value) => value,
  array: toList,
  set: toSet,
  timestamp: toTimestamp,
  datetime: toDate,
  json: parseJSON,
  any: (value) => value,
};

/**
 * Setter for names and other short texts that people can choose themselves. Removes marks that would
 * turn around the text after the name.
 */
export const toName = (value: unknown): unknown =>
  isNullish(value) ? value : limitName(withoutTurningMarks(String(value)));

const unknownField: FieldSpec = { type: "any", indexed: false };

const withDefault = (value: unknown, { type = "any", defaultValue }: FieldSpec): unknown =>
  value === undefined && (type === "object" || type === "any") ? defaultValue : value;

/**
 * Defines the fields of a record class. Converts values from the server, the database and users to
 * the same types, and defines the indexes of the table.
 */
export class Schema<F extends Fields = Fields> {
  readonly schema: F;
  readonly primaryKey: string;
  private readonly specs: ReadonlyMap<string, FieldSpec>;

  constructor(fields: F) {
    for (const [name, { type = "any", indexed, primaryKey }] of Object.entries(fields)) {
      if (!FIELD_TYPES.includes(type)) {
        throw new Error(`Cannot create schema, because the type(${type}) is not a valid type.`);
      }
      if (type === "boolean" && (indexed || primaryKey)) {
        console.warn(`The local database cannot index boolean values, as in the field "${name}".`);
      }
    }
    const keys = Object.keys(fields).filter((name) => fields[name]?.primaryKey);
    const [primaryKey] = keys;
    if (primaryKey === undefined || keys.length > 1) {
      console.trace("schema", fields);
      throw new Error(`Cannot create schema, because there has ${keys.length} primary key(s).`);
    }
    this.schema = fields;
    this.primaryKey = primaryKey;
    this.specs = new Map(
      Object.entries(fields).map(([name, spec]) => [name, { ...unknownField, ...spec }]),
    );
  }

  /**
   * Creates a schema from another one and additional fields. Fields with the same name are
   * replaced.
   */
  static extend<Base extends Fields, Added extends Fields>(
    base: Schema<Base>,
    fields: Added,
  ): Schema<Omit<Base, keyof Added> & Added> {
    return new Schema({ ...base.schema, ...fields });
  }

  extend<Added extends Fields>(fields: Added): Schema<Omit<F, keyof Added> & Added> {
    return Schema.extend(this, fields);
  }

  /**
   * Returns the definition of a field.
   *
   * @param fallback definition for unknown fields; true means type "any"
   */
  of(name: string, fallback: FieldSpec | boolean = false): FieldSpec | undefined {
    const spec = this.specs.get(name);
    if (spec || !fallback) return spec;
    return fallback === true ? unknownField : fallback;
  }

  convertValue(name: string, value: unknown, spec = this.of(name)): unknown {
    return spec ? CONVERSIONS[spec.type ?? "any"](value) : value;
  }

  /** Converts a stored value for reading. */
  convertGetterValue(name: string, value: unknown, entity: object): unknown {
    const spec = this.of(name);
    if (!spec) return value;
    if (spec.getter) return spec.getter.call(entity, name);
    return withDefault(this.convertValue(name, value, spec), spec);
  }

  /** Converts a new value for storing. */
  convertSetterValue(name: string, value: unknown, entity: object): unknown {
    const spec = this.of(name);
    if (!spec) return value;
    if (spec.setter) return spec.setter.call(entity, value, entity);
    return withDefault(this.convertValue(name, value, spec), spec);
  }

  /** Index definition in the database library's format: the primary key, then the indexes. */
  get indexFormat(): string {
    const indexes = Object.entries(this.schema).flatMap(([name, { indexed, unique }]) => {
      if (name === this.primaryKey || indexed === false) return [];
      if (unique) return [`&${name}`];
      return indexed ? [name] : [];
    });
    return [this.primaryKey, ...indexes].join(",");
  }
}
