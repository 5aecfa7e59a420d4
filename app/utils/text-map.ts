import { formatString } from "./string-helper";

export type TextTable = Readonly<Record<string, string | null | undefined>>;

/** Accepts keys of the table, and templates that can produce one, such as `error.${code}`. */
export type KnownKey<Key extends string, Table extends string> = Key extends Table
  ? Key
  : [Extract<Table, Key>] extends [never]
    ? never
    : Key;

/** A constant key always has a text; a computed one can be missing. */
export type TextOf<Key extends string, Table extends string> = Key extends Table
  ? string
  : string | undefined;

/**
 * A table of texts with placeholders, by dotted keys.
 *
 * @typeParam Table keys that every table has
 * @typeParam Optional keys that can be missing; callers provide a default
 */
export class TextMap<Table extends string = string, Optional extends string = never> {
  private table: TextTable;

  constructor(data?: TextTable) {
    this.table = { ...data };
  }

  get data(): Record<string, string | null | undefined> {
    return { ...this.table };
  }

  setData(data: TextTable): void {
    this.table = data;
  }

  string<Key extends string>(key: Key & KnownKey<Key, Table>): TextOf<Key, Table>;
  string<Key extends string, Fallback>(
    key: Key & KnownKey<Key, Table | Optional>,
    fallback: Fallback,
  ): string | Fallback;
  string(key: string, fallback?: unknown): unknown {
    return this.textOf(key) ?? fallback;
  }

  /** Returns a text with its placeholders replaced, or an empty text if the key is missing. */
  format<Key extends string>(
    key: Key & KnownKey<Key, Table | Optional>,
    ...values: readonly unknown[]
  ): string {
    const text = this.textOf(key);
    if (!text) return "";
    if (values.length === 0) return text;
    try {
      return formatString(text, ...values);
    } catch (error) {
      throw new Error(
        `Cannot format lang string with key '${key}', the lang string is '${text}'.`,
        { cause: error },
      );
    }
  }

  protected textOf(key: string): string | null | undefined {
    return Object.hasOwn(this.table, key) ? this.table[key] : undefined;
  }
}
