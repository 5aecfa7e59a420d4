import { formatString } from "./string-helper";

export type TextTable = Readonly<Record<string, string | null | undefined>>;

/**
 * Lets a key pass when the table has it. A key that is put together while running passes when it
 * can be one of the table's: `error.${code}`.
 */
export type KnownKey<Key extends string, Table extends string> = Key extends Table
  ? Key
  : [Extract<Table, Key>] extends [never]
    ? never
    : Key;

/** What a key gives: always a text when it is written out, perhaps nothing when it is computed. */
export type TextOf<Key extends string, Table extends string> = Key extends Table
  ? string
  : string | undefined;

/**
 * A table from dotted keys to texts with placeholders.
 *
 * @typeParam Table the keys that every table of this map has
 * @typeParam Optional keys that a table may have; whoever reads them brings a default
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

  /** The text of a key with its placeholders filled; an empty text when there is none. */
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
