/**
 * Searches messages in the user's database. Words can be parts of a text, "@" with a sender,
 * "[file]" for a content type, or "#" with an id. Only finds messages that are saved on this
 * device.
 */
import type { StoredRow } from "@/core/db/database";
import { type Chat, NOTIFICATION_CHAT_GID } from "@/core/im/chat";
import type { ChatMessage } from "@/core/im/chat-message";
import { CONTENT_TYPES, TYPES } from "@/core/im/chat-message/kinds";
import { chatMessagesStore, readRows } from "@/core/im/chat-messages-store";
import {
  type RowFilter,
  readRowsByID,
  visitRowsBackwards,
} from "@/core/im/chat-messages-store/rows";
import { chatsStore } from "@/core/im/chats-store";
import { messageTexts } from "@/core/im/message-texts";
import { clueTo, getSearchedText } from "@/core/im/message-texts/entries";
import { membersStore } from "@/core/members/members-store";
import type { AbortHandler } from "@/utils/abort-handler";
import { toSearchText } from "@/utils/search-text";

export interface ChatSearchResult {
  readonly cgid: string;
  readonly count: number;
  /** Newest first. Only set if messages were requested. */
  readonly list?: readonly ChatMessage[];
}

export interface MessageSearchOptions {
  /** Default: "message". */
  readonly returnType?: "count" | "message";
  /** In milliseconds. */
  readonly minDate?: number;
  /** Maximum number of matches per chat. 0 means no limit. */
  readonly limit?: number;
  /** Maximum number of returned messages per chat. Further matches are only counted. */
  readonly maxListed?: number;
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

/** Number of chats that are searched in parallel. More would delay the first result. */
const SIDE_BY_SIDE = 6;

/** Number of messages that are read at once. */
const BATCH = 500;

const GID_MARK_LENGTH = 37;

interface Condition {
  readonly isMet: RowFilter;
  /** Text that each matching message contains in the search index. */
  readonly clue: string;
}

const containsText = (key: string, ignoreCase: boolean): Condition => ({
  isMet: (row) => {
    const text = getSearchedText(row);
    return (ignoreCase ? toSearchText(text) : text).includes(key);
  },
  clue: clueTo.text(key),
});

async function findSender(name: string): Promise<number | undefined> {
  const known = membersStore.guessMemberInCache(name);
  if (known) return known.id;
  if (/^\d+$/.test(name)) return Number(name);
  const id = Number(name);
  return Number.isSafeInteger(id) && id > 0
    ? (await membersStore.asyncGetMember(id))?.id
    : undefined;
}

function matchKind(kind: string): Condition | undefined {
  if (Object.hasOwn(TYPES, kind)) {
    return { isMet: ({ type }) => type === kind, clue: clueTo.type(kind) };
  }
  return Object.hasOwn(CONTENT_TYPES, kind)
    ? { isMet: ({ contentType }) => contentType === kind, clue: clueTo.contentType(kind) }
    : undefined;
}

async function matchID(mark: string): Promise<Condition | undefined> {
  const rest = mark.slice(1);
  if (mark.length === GID_MARK_LENGTH) {
    return { isMet: ({ gid }) => gid === rest, clue: clueTo.gid(rest) };
  }
  // Other numbers are text, for example those of tickets.
  const wanted = Number(rest);
  return /^\d+$/.test(rest) && (await readRowsByID([wanted])).length > 0
    ? { isMet: ({ id }) => id === wanted, clue: clueTo.id(wanted) }
    : undefined;
}

async function createCondition(word: string, ignoreCase: boolean): Promise<Condition> {
  const key = ignoreCase ? toSearchText(word) : word;
  if (key.startsWith("@")) {
    // Accounts and names can contain capital letters.
    const sender =
      membersStore.guessMemberInCache(word.slice(1))?.id ?? (await findSender(key.slice(1)));
    if (sender !== undefined) {
      return { isMet: ({ user }) => user === sender, clue: clueTo.sender(sender) };
    }
  }
  const special = key.startsWith("#")
    ? await matchID(key)
    : key.startsWith("[") && key.endsWith("]")
      ? matchKind(key.slice(1, -1))
      : undefined;
  return special ?? containsText(key, ignoreCase);
}

/** The conditions of a search. A message must match all words. */
export class MessageSearchConditions {
  readonly keys: readonly string[];
  private conditions: readonly Condition[] = [];
  private building: Promise<readonly RowFilter[]> | undefined;

  constructor(
    keys: string | readonly string[],
    readonly ignoreCase = true,
  ) {
    this.keys = (typeof keys === "string" ? keys.split(/\s+/) : keys).filter(Boolean);
  }

  get clues(): readonly string[] {
    return this.conditions.map(({ clue }) => clue);
  }

  buildConditions(): Promise<readonly RowFilter[]> {
    this.building ??= this.build();
    return this.building;
  }

  private async build(): Promise<readonly RowFilter[]> {
    this.conditions = await Promise.all(
      this.keys.map((key) => createCondition(key, this.ignoreCase)),
    );
    return this.conditions.map(({ isMet }) => isMet);
  }

  match(row: StoredRow): boolean {
    return this.conditions.length > 0 && this.conditions.every(({ isMet }) => isMet(row));
  }
}

interface RowSearch {
  readonly conditions: MessageSearchConditions;
  readonly minDate: number;
  readonly limit: number;
  readonly isAborted: () => boolean;
  /** Called for each match, the newest first. */
  readonly add: (row: StoredRow) => void;
}

async function searchRows(cgid: string, search: RowSearch): Promise<void> {
  const { conditions, minDate, limit, isAborted, add } = search;
  const matches = (row: StoredRow): boolean =>
    Boolean(row.id) &&
    row.cgid === cgid &&
    !row.deleted &&
    Number(row.date) >= minDate &&
    conditions.match(row);
  const ids = await messageTexts.find(cgid, conditions.clues, { minDate, isAborted });
  if (!ids) {
    let latest = 0;
    const filter: RowFilter = (row) => {
      latest = Math.max(latest, Number(row.date));
      return matches(row);
    };
    // Messages are read newest first: if a whole block is too old, the remaining ones are, too.
    const isDone = (): boolean => {
      const isTooOld = latest < minDate;
      latest = 0;
      return isTooOld || isAborted();
    };
    await visitRowsBackwards(cgid, filter, { limit, isAborted: isDone }, add);
    return;
  }
  let found = 0;
  for (let start = 0; start < ids.length && !isAborted(); start += BATCH) {
    for (const row of await readRowsByID(ids.slice(start, start + BATCH))) {
      if (!matches(row)) continue;
      add(row);
      found++;
      if (found === limit) return;
    }
  }
}

/** A gid, a list of gids, "contacts" or "groups". Default: all chats. */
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
 * Returns the results in the order of the chats. After an abort, chats that weren't searched
 * completely have null. Returns an empty list if there are no search words.
 */
export async function searchChatsMessagesInDatabase(
  keys: string | readonly string[],
  chats?: SearchedChats,
  options: MessageSearchOptions = {},
): Promise<readonly (ChatSearchResult | null)[]> {
  const conditions = new MessageSearchConditions(keys);
  if (conditions.keys.length === 0) return [];
  // The newest messages may not have been saved yet.
  await chatMessagesStore.unsaved.flush();
  const { returnType, minDate = 0, limit = 0, abortHandler } = options;
  const { maxListed = Number.POSITIVE_INFINITY } = options;
  const gids = listSearchedChats(chats);
  const isAborted = (): boolean => abortHandler?.isAborted ?? false;
  const search = async (cgid: string): Promise<ChatSearchResult> => {
    const listed: StoredRow[] = [];
    let count = 0;
    const add = (row: StoredRow): void => {
      if (returnType !== "count" && count < maxListed) listed.push(row);
      count++;
    };
    await searchRows(cgid, { conditions, minDate, limit, isAborted, add });
    return returnType === "count" ? { cgid, count } : { cgid, count, list: readRows(listed) };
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
