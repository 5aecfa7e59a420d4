/** Fields of messages, and the formats in which they are saved and sent. */
import { registerRecordSchema } from "@/core/db/database";
import type { Entity } from "@/core/db/entity";
import { Schema, type ValuesOf } from "@/core/db/schema";
import { isNullish } from "@/utils/check-empty";
import { isRecord } from "@/utils/is-record";
import { type Fields, parseJSON } from "./contents";
import type { BulletinType } from "./kinds";

export interface Bulletin {
  /** Id of the message that contains the announcement. */
  readonly id: number;
  /** End by the server's clock, in milliseconds. 0 if the message was recalled. */
  readonly expiration: number;
  readonly type: BulletinType;
}

/** Format in the database. */
export interface PlainMessage extends Readonly<Record<string, unknown>> {
  readonly id: number;
  readonly index: number;
  readonly gid: string;
  readonly cgid: string;
  readonly user: number;
  readonly date: number;
  readonly type: string;
  readonly contentType: string;
  readonly content: string | undefined;
  readonly deleted: boolean;
  readonly data: unknown;
}

/** Format for the server. */
export interface ServerMessage extends Readonly<Record<string, unknown>> {
  readonly gid: string;
  readonly cgid: string;
  readonly type: string;
  readonly contentType: string;
  readonly content: string | undefined;
  readonly user: number;
  /**
   * Text here, whereas the database format leaves the type open; toData accepts either form.
   */
  readonly data: string;
  readonly deleted: boolean;
}

/**
 * Objects become JSON and everything else goes through String, so 0 is kept as "0" and false as
 * "false". Nullish values stay undefined instead of turning into the text "null".
 */
const toText = (value: unknown): string | undefined => {
  if (isNullish(value)) return undefined;
  return typeof value === "object" ? JSON.stringify(value) : String(value);
};

/** Only accepts plain fields, because the sender's data is untrusted. */
const toData = (value: unknown): Fields => {
  // Missing data and the empty string give an empty object here, so they don't reach the parser or
  // cause the warning below.
  if (!value) return {};
  const data = typeof value === "string" ? parseJSON(value) : value;
  // Only undefined counts as unreadable. Text such as "5" parses to a number, passes without a
  // warning and ends as an empty object at the isRecord check.
  if (data === undefined) console.warn("The data of a message can't be read.");
  return isRecord(data) ? data : {};
};

export const messageSchema = new Schema({
  id: { type: "int", primaryKey: true },
  index: { type: "int", indexed: true },
  unionId: { type: "string", indexed: true },
  gid: { type: "string", indexed: true },
  cgid: { type: "string", indexed: true },
  user: { type: "int", indexed: true },
  date: { type: "timestamp", indexed: true },
  type: { type: "string", indexed: true },
  contentType: { type: "string", indexed: true },
  content: { type: "string", setter: toText },
  keys: { type: "string" },
  deleted: { type: "boolean" },
  noticeEndTime: { type: "timestamp" },
  bulletinExpiration: { type: "timestamp", indexed: true },
  data: { type: "json", setter: toData },
  cacheFilePath: { type: "string" },
});
registerRecordSchema("ChatMessage", messageSchema);

/**
 * The setter toData turns any input into an object, yet this type keeps undefined, so code that
 * goes by it has to allow for that. Omit is needed because an intersection alone would keep the
 * schema's own type for the field as well.
 */
export type MessageFields = Omit<ValuesOf<typeof messageSchema>, "data"> & {
  data: Fields | undefined;
} & Entity["fields"];
