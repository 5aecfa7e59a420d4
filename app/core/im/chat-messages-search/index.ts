/**
 * Looks for messages in the user's database by words: parts of a text, "@" with a sender, "[file]" for
 * a kind, "#" with an id. It finds what this device has stored.
 */
import type { StoredRow } from "@/core/db/database";
import { type Chat, NOTIFICATION_CHAT_GID } from "@/core/im/chat";
import type { ChatMessage } from "@/core/im/chat-message";
import { CONTENT_TYPES, TYPES } from "@/core/im/chat-message/kinds";
import {
  chatMessagesStore,
  queryMessagesCountFromDatabase,
  queryMessagesFromDatabase,
} from "@/core/im/chat-messages-store";
import type { RowFilter } from "@/core/im/chat-messages-store/rows";
import { chatsStore } from "@/core/im/chats-store";
import { membersStore } from "@/core/members/members-store";
import type { AbortHandler } from "@/utils/abort-handler";

export interface ChatSearchResult {
  readonly cgid: string;
  readonly count: number;
  /** The newest first; only where messages were asked for. */
  readonly list?: readonly ChatMessage[];
}

export interface MessageSearchOptions {
  /** Messages, unless set. */
  readonly returnType?: "count" | "message";
  /** In milliseconds. */
  readonly minDate?: number;
  /** For each chat; 0 for all. */
  readonly limit?: number;
  readonly beforeSearch?: (gids: readonly string[], conditions: MessageSearchConditions) => unknown;
  readonly beforeSearchChat?: (gid: string, place: number, gids: readonly string[]) => unknown;
  readonly afterSearchChat?: (
    gid: string,
    result: ChatSearchResult,
    place: number,
    gids: readonly string[],
  ) => unknown;
  readonly abortHandler?: AbortHandler;
}

/** So many chats are read side by side: more would only make the first result late. */
const SIDE_BY_SIDE = 6;

const GID_MARK_LENGTH = 37;

const isText = (row: StoredRow): boolean =>
  row.contentType === CONTENT_TYPES.text || row.contentType === CONTENT_TYPES.plain;

/** Files, code and links are found by the words kept for them. */
function containsText(key: string, ignoreCase: boolean): RowFilter {
  return (row) => {
    const text = isText(row) ? row.content : row.keys;
    return typeof text === "string" && (ignoreCase ? text.toLowerCase() : text).includes(key);
  };
}

async function findSender(name: string): Promise<number | undefined> {
  const known = membersStore.guessMemberInCache(name);
  if (known) return known.id;
  if (/^\d+$/.test(name)) return Number(name);
  const id = Number(name);
  return Number.isSafeInteger(id) && id > 0
    ? (await membersStore.asyncGetMember(id))?.id
    : undefined;
}

function matchKind(kind: string): RowFilter | undefined {
  if (Object.hasOwn(TYPES, kind)) return ({ type }) => type === kind;
  return Object.hasOwn(CONTENT_TYPES, kind) ? ({ contentType }) => contentType === kind : undefined;
}

function matchID(mark: string): RowFilter | undefined {
  const rest = mark.slice(1);
  if (mark.length === GID_MARK_LENGTH) return ({ gid }) => gid === rest;
  return /^\d+$/.test(rest) ? ({ id }) => id === Number(rest) : undefined;
}

async function createCondition(word: string, ignoreCase: boolean): Promise<RowFilter> {
  const key = ignoreCase ? word.toLowerCase() : word;
  if (key.startsWith("@")) {
    // Accounts and names have capitals, too.
    const sender =
      membersStore.guessMemberInCache(word.slice(1))?.id ?? (await findSender(key.slice(1)));
    if (sender !== undefined) return ({ user }) => user === sender;
  }
  const special = key.startsWith("#")
    ? matchID(key)
    : key.startsWith("[") && key.endsWith("]")
      ? matchKind(key.slice(1, -1))
      : undefined;
  return special ?? containsText(key, ignoreCase);
}

/** What a message has to meet: every word of what was typed. */
export class MessageSearchConditions {
  readonly keys: readonly string[];
  private conditions: readonly RowFilter[] = [];
  private building: Promise<readonly RowFilter[]> | undefined;

  constructor(
    keys: string | readonly string[],
    readonly ignoreCase = true,
  ) {
    this.keys = (typeof keys === "string" ? keys.split(" ") : keys).filter(Boolean);
  }

  buildConditions(): Promise<readonly RowFilter[]> {
    this.building ??= this.build();
    return this.building;
  }

  private async build(): Promise<readonly RowFilter[]> {
    this.conditions = await Promise.all(
      this.keys.map((key) => createCondition(key, this.ignoreCase)),
    );
    return this.conditions;
  }

  match(row: StoredRow): boolean {
    return this.conditions.length > 0 && this.conditions.every((meets) => meets(row));
  }
}

/** A gid, several, "contacts", "groups", or nothing for all chats. */
type SearchedChats = string | readonly string[] | null | undefined;

function listSearchedChats(chats: SearchedChats): readonly string[] {
  const withMerged = (gid: string): readonly string[] => [
    gid,
    ...(chatsStore.peekCacheItem(gid)?.mergedChats ?? []),
  ];
  const expand = ({ gid, isOne2One }: Chat) => (isOne2One ? [gid] : withMerged(gid));
  const list = (): readonly string[] => {
    if (chats === "contacts") {
      return chatsStore
        .getPrivateChats({ sortRules: false, excludeLocal: true })
        .map(({ gid }) => gid);
    }
    if (chats === "groups") {
      return [...new Set(chatsStore.getGroupsChats("default").flatMap(expand))];
    }
    if (!chats) return [...new Set(chatsStore.getAllChats(false).flatMap(expand))];
    return [chats].flat().flatMap(withMerged);
  };
  return list().filter((gid) => gid !== NOTIFICATION_CHAT_GID);
}

/**
 * Answers in the order of the chats; null for a chat that the abort came before or into. Without a word
 * nothing is searched.
 */
export async function searchChatsMessagesInDatabase(
  keys: string | readonly string[],
  chats?: SearchedChats,
  options: MessageSearchOptions = {},
): Promise<readonly (ChatSearchResult | null)[]> {
  const conditions = new MessageSearchConditions(keys);
  if (conditions.keys.length === 0) return [];
  // The newest messages may still wait to be written.
  await chatMessagesStore.unsaved.flush();
  const { returnType, minDate = 0, limit = 0, abortHandler } = options;
  const gids = listSearchedChats(chats);
  const isAborted = (): boolean => abortHandler?.isAborted ?? false;
  const matches = (row: StoredRow): boolean =>
    Boolean(row.id) && !row.deleted && Number(row.date) >= minDate && conditions.match(row);
  const search = async (cgid: string): Promise<ChatSearchResult> => {
    const query = { limit, isAborted };
    if (returnType === "count") {
      return { cgid, count: await queryMessagesCountFromDatabase(cgid, matches, query) };
    }
    const list = await queryMessagesFromDatabase(cgid, matches, query);
    return { cgid, count: list.length, list };
  };
  await conditions.buildConditions();
  options.beforeSearch?.(gids, conditions);

  const results: (ChatSearchResult | null)[] = gids.map(() => null);
  const waiting = gids.entries();
  const work = async (): Promise<void> => {
    for (const [place, gid] of waiting) {
      if (isAborted()) return;
      options.beforeSearchChat?.(gid, place, gids);
      const result = await search(gid);
      if (isAborted()) return;
      results[place] = result;
      options.afterSearchChat?.(gid, result, place, gids);
    }
  };
  await Promise.all(Array.from({ length: SIDE_BY_SIDE }, work));
  return results;
}
