/*
 * Checks how a schema converts values and derives indexes, and how records apply it. The table of
 * inputs calls `convertValue` directly, so getters, setters and defaults take no part there. The
 * later tests use `Chat`, whose schema extends `entitySchema`, to cover overridden fields, custom
 * accessors and raw storage. The last ones expect errors for unusable schemas and for a database
 * without any.
 */
import { expect, test, vi } from "vitest";
import { UserDatabase } from "./database";
import { Entity, entitySchema } from "./entity";
import { type FieldType, Schema, type ValuesOf } from "./schema";

// A number passes an int field unrounded, while the text "3.7" is parsed to 3. Unreadable text
// gives 0 for int but NaN for float. Splitting "" yields one empty piece, which an array keeps and
// a set drops.
test.each<[FieldType, [value: unknown, converted: unknown][]]>([
  [
    "int",
    [
      [3.7, 3.7],
      ["3.7", 3],
      ["12px", 12],
      ["x", 0],
      ["", 0],
      [null, 0],
      [undefined, 0],
    ],
  ],
  [
    "float",
    [
      ["1.5x", 1.5],
      [null, Number.NaN],
      ["", Number.NaN],
    ],
  ],
  [
    "string",
    [
      ["a", "a"],
      [5, "5"],
      [null, null],
      [undefined, undefined],
    ],
  ],
  [
    "boolean",
    [
      ["yes", true],
      ["1", true],
      ["TRUE", false],
      ["0", false],
      [2, true],
      [null, false],
    ],
  ],
  [
    "array",
    [
      ["a, b", ["a", " b"]],
      ["", [""]],
      [null, []],
      [5, [5]],
    ],
  ],
  [
    "set",
    [
      ["1,,2", new Set(["1", "2"])],
      ["", new Set()],
      [[1, 1], new Set([1])],
      [5, new Set([5])],
    ],
  ],
  [
    "timestamp",
    [
      [1_600_000_000, 1_600_000_000_000],
      [1_600_000_000_000, 1_600_000_000_000],
      ["2020-09-13T12:26:40Z", 1_600_000_000_000],
      ["soon", Number.NaN],
      [null, 0],
      [undefined, undefined],
    ],
  ],
  [
    "datetime",
    [
      [0, new Date(0)],
      [null, new Date(0)],
    ],
  ],
  [
    "json",
    [
      ['{"a":1}', { a: 1 }],
      ['{"a"', null],
      ["", null],
      [undefined, undefined],
    ],
  ],
])("a field of type %s", (type, cases) => {
  // The `id` field is only there because the constructor demands exactly one primary key.
  const schema = new Schema({ id: { type: "int", primaryKey: true }, field: { type } });
  for (const [value, converted] of cases) {
    expect(schema.convertValue("field", value), JSON.stringify(value)).toEqual(converted);
  }
});

/**
 * A field replaces the whole base definition, so `id` loses its index here. The setter of `signed`
 * stores the value unconverted, which leaves the conversion to reading.
 */
const chatSchema = entitySchema.extend({
  id: { type: "int" },
  name: { type: "string", indexed: true, default: "x" },
  account: { type: "string", unique: true },
  silent: { type: "string", unique: true, indexed: false },
  signed: { type: "timestamp", setter: (value) => value },
  config: { type: "object", defaultValue: {} },
  title: { type: "string", getter: (name) => `the ${name}` },
});

class Chat extends Entity {
  static override readonly NAME = "Chat";
  static override readonly SCHEMA: Schema = chatSchema;
  declare readonly fields: ValuesOf<typeof chatSchema>;

  /**
   * The constructor of `Entity` already writes values through this getter. Without the override,
   * they would be converted by `entitySchema`.
   */
  override get schema(): Schema {
    return Chat.SCHEMA;
  }
}

test("the schema determines the indexes, and a field overrides that of the base schema", () => {
  expect(entitySchema.indexFormat).toBe("gid,id");
  // `account` gets the mark for unique fields, but `silent` is left out because `indexed: false`
  // outweighs `unique`.
  expect(chatSchema.indexFormat).toBe("gid,name,&account");
  expect(Object.keys(chatSchema.schema).slice(0, 3)).toEqual(["gid", "id", "name"]);
});

test("values are converted when reading and writing, and the raw values are kept", () => {
  const chat = new Chat({ id: 5, signed: 5, extra: [1] }, Chat.NAME);
  // The stored 5 counts as seconds when read, hence 5000.
  expect(chat.$get("signed")).toBe(5000);
  expect(chat.$get("config")).toEqual({});
  expect(chat.$get("title")).toBe("the title");
  // The schema ignores `default: "x"`, so the caller's fallback applies.
  expect(chat.$get("name", "nobody")).toBe("nobody");
  const { gid } = chat;
  expect(gid).toMatch(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/);
  expect(chat.plain()).toBe(chat.$);
  expect({ ...chat.plain() }).toEqual({ id: 5, signed: 5, extra: [1], gid });
  expect([Reflect.get(chat.proxy, "gid"), Reflect.get(chat.proxy, "$")]).toEqual([gid, undefined]);
});

test("invalid schemas are rejected", () => {
  vi.spyOn(console, "trace").mockImplementation(() => {});
  expect(() => new Schema({ id: { type: "int" } })).toThrow("0 primary key(s)");
  // `gid` is inherited as a primary key, so `key` becomes the second.
  expect(() => entitySchema.extend({ key: { primaryKey: true } })).toThrow("2 primary key(s)");
  const type: unknown = "number";
  expect(() => entitySchema.extend({ a: { type: type as FieldType } })).toThrow("type(number)");
});

test("a database without schemas causes an error", async () => {
  await expect(new UserDatabase("x").init()).rejects.toThrow("ChatMessage, Chat, Member");
});
