/**
 * Looks for messages in the user's database by words: parts of a text, "@" with a sender, "[file]" for
 * a kind, "#" with an id. The main window and the history window each hand in the stores they have.
 */
import type { StoredRow } from "@/core/db/database";
import { type Chat, NOTIFICATION_CHAT_GID } from "@/core/im/chat";
import { type ChatMessage, CONTENT_TYPES, TYPES } from "@/core/im/chat-message";
import type { QueryMessagesOptions, RowFilter } from "@/core/im/chat-messages-store/rows";
import type { ChatsStore } from "@/core/im/chats-store";
import type { MembersStore } from "@/core/members/members-store";
import type { AbortHandler } from "@/utils/abort-handler";

type MemberLookup = Pick<MembersStore, "guessMemberInCache" | "asyncGetMember">;

type Query<Answer> = (
  cgid: string,
  filter: RowFilter,
  options: QueryMessagesOptions,
) => Promise<Answer>;

export interface SearchSources {
  readonly chats: Pick<
    ChatsStore,
    "peekCacheItem" | "getAllChats" | "getGroupsChats" | "getPrivateChats"
  >;
  readonly members: MemberLookup;
  readonly queryMessages: Query<readonly ChatMessage[]>;
  readonly countMessages: Query<number>;
  /**
   * The history window lists a chat when nothing was typed, takes no notice of superfluous blanks, and
   * its `beforeSearch` can take the search over by answering true.
   */
  readonly isHistoryWindow?: boolean;
}

type ConditionSources = Pick<SearchSources, "members" | "isHistoryWindow">;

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
    const isOwnText = isText(row);
    const text = isOwnText ? row.content : row.keys;
    if (typeof text !== "string" || (text === "" && !isOwnText)) return false;
    return (ignoreCase ? text.toLowerCase() : text).includes(key);
  };
}

async function findSender(name: string, members: MemberLookup): Promise<number | undefined> {
  const known = members.guessMemberInCache(name);
  if (known) return known.id;
  if (/^\d+$/.test(name)) return Number(name);
  const id = Number(name);
  return Number.isSafeInteger(id) && id > 0 ? (await members.asyncGetMember(id))?.id : undefined;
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

async function createCondition(
  word: string,
  ignoreCase: boolean,
  members: MemberLookup,
): Promise<RowFilter> {
  const key = ignoreCase ? word.toLowerCase() : word;
  if (key.startsWith("@")) {
    // Accounts and names have capitals, too.
    const sender =
      members.guessMemberInCache(word.slice(1))?.id ?? (await findSender(key.slice(1), members));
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
    readonly ignoreCase: boolean,
    private readonly sources: ConditionSources,
  ) {
    const words = typeof keys === "string" ? keys.split(" ") : keys;
    this.keys = sources.isHistoryWindow ? words.filter(Boolean) : words;
  }

  buildConditions(): Promise<readonly RowFilter[]> {
    this.building ??= this.build();
    return this.building;
  }

  private async build(): Promise<readonly RowFilter[]> {
    const { ignoreCase, sources } = this;
    this.conditions = await Promise.all(
      this.keys.map((key) => createCondition(key, ignoreCase, sources.members)),
    );
    return this.conditions;
  }

  match(row: StoredRow): boolean {
    if (this.conditions.length === 0) return this.sources.isHistoryWindow ?? false;
    return this.conditions.every((meets) => meets(row));
  }
}

/** A gid, several, "contacts", "groups", or nothing for all chats. */
export type SearchedChats = string | readonly string[] | null | undefined;

export function listSearchedChats(
  chats: SearchedChats,
  store: SearchSources["chats"],
): readonly string[] {
  const withMerged = (gid: string): readonly string[] => [
    gid,
    ...(store.peekCacheItem(gid)?.mergedChats ?? []),
  ];
  const expand = ({ gid, isOne2One }: Chat) => (isOne2One ? [gid] : withMerged(gid));
  const list = (): readonly string[] => {
    if (chats === "contacts") {
      return store.getPrivateChats({ sortRules: false, excludeLocal: true }).map(({ gid }) => gid);
    }
    if (chats === "groups") return [...new Set(store.getGroupsChats("default").flatMap(expand))];
    if (!chats) return [...new Set(store.getAllChats(false).flatMap(expand))];
    return [chats].flat().flatMap(withMerged);
  };
  return list().filter((gid) => gid !== NOTIFICATION_CHAT_GID);
}

type SearchResults = readonly (ChatSearchResult | null)[];

/** Answers in the order of the chats; null for a chat that the abort came before or into. */
export async function searchMessages(
  sources: SearchSources,
  keys: string | readonly string[],
  chats: SearchedChats,
  options: MessageSearchOptions,
): Promise<SearchResults | null> {
  const conditions = new MessageSearchConditions(keys, true, sources);
  const { returnType, minDate = 0, limit = 0, abortHandler } = options;
  const gids = listSearchedChats(chats, sources.chats);
  const isAborted = (): boolean => abortHandler?.isAborted ?? false;
  const matches = (row: StoredRow): boolean =>
    Boolean(row.id) && !row.deleted && Number(row.date) >= minDate && conditions.match(row);
  const search = async (cgid: string): Promise<ChatSearchResult> => {
    const query = { limit, isAborted };
    if (returnType === "count")
      return { cgid, count: await sources.countMessages(cgid, matches, query) };
    const list = await sources.queryMessages(cgid, matches, query);
    return { cgid, count: list.length, list };
  };
  await conditions.buildConditions();
  const isTakenOver = options.beforeSearch?.(gids, conditions) === true;
  if (isTakenOver && sources.isHistoryWindow) return null;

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
