/** The fields of a chat, and the conversion of values from servers and database rows. */
import { registerRecordSchema } from "@/core/db/database";
import { type Entity, entitySchema } from "@/core/db/entity";
import { toName, type ValuesOf } from "@/core/db/schema";
import type { Bulletin, PlainMessage } from "@/core/im/chat-message";
import { isNullish } from "@/utils/check-empty";
import { createDate } from "@/utils/date-helper";
import { isRecord } from "@/utils/is-record";

export interface ChatAvatar {
  readonly type: string;
  readonly data?: {
    readonly imgUrl?: string;
    readonly customText?: string;
    readonly bgColor?: string;
  };
}

/** Servers send ids as numbers, as texts, or as one text separated by commas. */
export function toIds(value: unknown): number[] {
  const isMany = typeof value === "object" && value !== null && Symbol.iterator in value;
  const parts: Iterable<unknown> = isMany
    ? (value as Iterable<unknown>)
    : String(value ?? "").split(",");
  return [...parts].map((part) => Number.parseInt(`${part}`, 10)).filter(Number.isInteger);
}

const toIdSet = (value: unknown) => (isNullish(value) ? undefined : new Set(toIds(value)));

/** An empty text is an empty list. */
const toGids = (value: unknown): string[] =>
  (Array.isArray(value) ? value : String(value ?? "").split(",")).map(String).filter(Boolean);

function parseRecord(value: unknown): Readonly<Record<string, unknown>> | null {
  if (typeof value !== "string") return isRecord(value) ? value : null;
  try {
    return parseRecord(JSON.parse(value) ?? null);
  } catch {
    return null;
  }
}

/** Reads the newest message of a chat from server data, a database row or a record. */
function toMessageInfo(value: unknown): PlainMessage | null {
  const info = parseRecord(value);
  if (!info || !Number.isFinite(Number(info.index))) return null;
  const isNotice = info.type === "notification" || info.type === "notify";
  return {
    ...info,
    id: Number(info.id) || 0,
    index: Number(info.index),
    date: createDate(String(info.date || 0)).getTime() || 0,
    deleted: Boolean(info.deleted),
    ...(isNotice && { data: parseRecord(info.data) ?? info.data }),
  } as PlainMessage;
}

const toLocalMessages = (value: unknown): Readonly<Record<string, number>> =>
  Object.fromEntries(
    Object.entries(parseRecord(value) ?? {}).filter(([, id]) => typeof id === "number"),
  ) as Record<string, number>;

const isBulletin = (value: unknown): value is Bulletin =>
  isRecord(value) && typeof value.id === "number" && typeof value.expiration === "number";

export const chatSchema = entitySchema.extend({
  gid: { type: "string", primaryKey: true },
  id: { type: "int", indexed: true },
  type: { type: "string", indexed: true },
  name: { type: "string", indexed: true, setter: toName },
  createdDate: { type: "timestamp" },
  createdBy: { type: "string" },
  ownedBy: { type: "string" },
  editedDate: { type: "timestamp" },
  lastActiveTime: { type: "timestamp", indexed: true },
  dismissDate: { type: "timestamp" },
  mergedDate: { type: "timestamp" },
  star: { type: "boolean" },
  mute: { type: "boolean" },
  public: { type: "boolean" },
  archiveDate: { type: "timestamp" },
  hide: { type: "boolean" },
  admins: { type: "set", setter: toIdSet },
  members: { type: "set", setter: toIdSet },
  pinnedMessages: { type: "array", setter: toIds },
  mergedChats: { type: "array", setter: toGids },
  committers: { type: "string" },
  category: { type: "string" },
  freeze: { type: "boolean" },
  deleted: { type: "boolean" },
  lastMessageInfo: { type: "json", setter: toMessageInfo },
  lastAccessTime: { type: "timestamp", indexed: true },
  lastReadMessageIndex: { type: "int" },
  bulletins: {
    type: "array",
    setter: (value) => (Array.isArray(value) ? value.filter(isBulletin) : []),
  },
  theOtherMemberID: { type: "int" },
  localMessages: { type: "json", setter: toLocalMessages },
  adminInvite: { type: "boolean" },
  avatar: { type: "object" },
});
registerRecordSchema("Chat", chatSchema);

/** Types of the fields that are converted by the setters above. */
interface Made {
  admins: ReadonlySet<number>;
  members: ReadonlySet<number>;
  pinnedMessages: readonly number[];
  mergedChats: readonly string[];
  lastMessageInfo: PlainMessage | null | undefined;
  bulletins: readonly Bulletin[];
  localMessages: Readonly<Record<string, number>> | undefined;
  avatar: ChatAvatar | string | null | undefined;
}

export type ChatFields = Omit<ValuesOf<typeof chatSchema>, keyof Made> & Made & Entity["fields"];
