/** Lists of the user's chats for views and searches. */
import { DataStore } from "@/core/db/datastore";
import type { RawValues } from "@/core/db/entity";
import { Chat, TYPES } from "@/core/im/chat";
import { type ChatOrder, findPlace, sortChats } from "@/core/im/chat-helper";
import { type MemberSearchOptions, membersStore } from "@/core/members/members-store";
import { getCurrentUser, getCurrentUserID } from "@/core/profile";
import type { Member } from "@/core/profile/member";
import { loadPinyin } from "@/utils/pinyin";
import { toSearchWords } from "@/utils/search-text";
import { rankChats, scoreChat, scoreName } from "./search";

const RECENT = 7 * 24 * 3_600_000;
const RECENT_CONTACTS = 20;
/** Shorter lists of recent chats are always sorted again. */
const LONG_LIST = 200;
/** Up to this number of changed chats, only these are moved. */
const FEW_CHANGES = 50;

/** Invalid gids from one-to-one chats whose other member was unknown. */
const HALF_PAIR = /^\d+&$/;

export interface QueryChatsOptions {
  /** False keeps the order of the store. */
  readonly sortRules?: ChatOrder | false;
  /** 0 means no limit. */
  readonly limit?: number;
  readonly includeDeleted?: boolean;
  /** Exclude chats that aren't on the server. */
  readonly excludeLocal?: boolean;
}

export interface RecentChatsOptions {
  readonly includeStar?: boolean;
  readonly sortList?: ChatOrder;
  readonly excludeSystemChats?: boolean;
  readonly includeReadonly?: boolean;
  /** In milliseconds. 0 means no limit. */
  readonly maxRecentTime?: number;
  readonly excludeBotChats?: boolean;
}

export interface SearchChatsOptions {
  readonly chatType?: "" | "contacts" | "groups";
  readonly excludeMemberIdList?: ReadonlySet<number> | false;
  readonly includeReadonly?: boolean;
  /** Also search for members on the server. */
  readonly searchFromRemote?: boolean;
  readonly includeNotification?: boolean;
}

const isKept = (chat: Chat, gid: string, includeDeleted = false): boolean =>
  !HALF_PAIR.test(gid) && (includeDeleted || !chat.isDeleted);

function createRecentTest({
  includeStar = true,
  excludeSystemChats = false,
  includeReadonly = true,
  maxRecentTime = RECENT,
  excludeBotChats = false,
}: RecentChatsOptions): (chat: Chat) => boolean {
  const user = getCurrentUser();
  const since = maxRecentTime ? Date.now() - maxRecentTime : 0;
  return (chat) => {
    const { isBot, isDismissed, frozen, isMerged, hasUnreadMessages } = chat;
    if ((excludeSystemChats && chat.isSystem) || (excludeBotChats && isBot)) return false;
    if (isDismissed || frozen || isMerged) return false;
    if (chat.hidden && chat.isArchived && !hasUnreadMessages && !isBot) return false;
    if (!includeReadonly && user && chat.isReadonly(user)) return false;
    const hasMessage = Boolean(chat.lastMessageInfo);
    const isRecent = maxRecentTime === 0 || chat.lastActiveTime >= since;
    return (
      hasUnreadMessages ||
      Boolean(chat.draft) ||
      (includeStar && chat.star) ||
      isBot ||
      (isRecent && hasMessage) ||
      chat.isPrivate ||
      (chat.isNotification && hasMessage) ||
      // Unsent messages are waiting there for the user.
      chat.localMessagesList.length > 0
    );
  };
}

export abstract class ChatQueries extends DataStore<Chat, string, RawValues> {
  getAllChats(sortRules: ChatOrder | false = "default"): Chat[] {
    return this.queryChats(() => true, { sortRules });
  }

  queryChats(
    test: (chat: Chat, gid: string) => unknown,
    {
      sortRules = "default",
      limit = 0,
      includeDeleted = false,
      excludeLocal = false,
    }: QueryChatsOptions = {},
  ): Chat[] {
    const found = this.filter((chat, gid) => {
      if (!isKept(chat, gid, includeDeleted)) return false;
      if (excludeLocal && chat.isLocal && !chat.isPrivate) return false;
      return Boolean(test(chat, gid));
    });
    if (sortRules) sortChats(found, sortRules);
    return limit > 0 ? found.slice(0, limit) : found;
  }

  getSystemChats(limit = 0): Chat[] {
    return this.queryChats(({ isSystem }) => isSystem, { limit });
  }

  getPrivateChats({
    sortRules = "recentFirst",
    excludeLocal = false,
  }: Pick<QueryChatsOptions, "sortRules" | "excludeLocal"> = {}): Chat[] {
    return this.queryChats(({ isOne2One }) => isOne2One, { sortRules, excludeLocal });
  }

  getBotChats(): Chat[] {
    const isOne = ({ isNotification, isBot }: Chat): boolean => isNotification || isBot;
    return this.queryChats(isOne, { sortRules: "recentFirst" });
  }

  getRecentChats(options: RecentChatsOptions = {}): Chat[] {
    const { sortList = "recentFirst", excludeSystemChats = false } = options;
    const test = createRecentTest(options);
    const chats = this.queryChats(test, { sortRules: sortList });
    return chats.length === 0 && !excludeSystemChats ? this.getSystemChats() : chats;
  }

  /** Returns the gids of all recent chats in order, regardless of their age. */
  listRecentGids(): readonly string[] {
    return this.getRecentChats({ maxRecentTime: 0 }).map(({ gid }) => gid);
  }

  /**
   * Returns the list of `listRecentGids` after some chats have changed. In a long list, only the
   * changed chats are moved: sorting thousands of chats for every message would be too slow.
   */
  updateRecentGids(gids: readonly string[], changed: readonly Chat[]): readonly string[] {
    if (gids.length < LONG_LIST || changed.length > FEW_CHANGES) return this.listRecentGids();
    const moved = new Set(changed.map(({ gid }) => gid));
    const list = gids.filter((gid) => !moved.has(gid));
    const isRecent = createRecentTest({ maxRecentTime: 0 });
    for (const gid of moved) {
      const chat = this.peekCacheItem(gid);
      if (!chat || !isKept(chat, gid) || !isRecent(chat)) continue;
      const chatAt = (place: number) => this.peekCacheItem(list[place] ?? "");
      list.splice(findPlace(chat, list.length, chatAt, "recentFirst"), 0, gid);
    }
    return list;
  }

  getLastChatWithUnreadMessages(): Chat | undefined {
    const options = { sortRules: "lastMessageId", limit: 1 };
    return this.queryChats(({ hasUnreadMessages }) => hasUnreadMessages, options)[0];
  }

  getGroupsChats(
    sortRules: ChatOrder | false = "recentFirst",
    onlyMine = false,
    includeReadonly = true,
  ): Chat[] {
    const user = getCurrentUser();
    if (!user) return [];
    const test = (chat: Chat): boolean =>
      chat.isGroupOrSystem &&
      (!onlyMine || chat.createdBy === user.account) &&
      (includeReadonly || !chat.isReadonly(user)) &&
      !chat.isMerged &&
      chat.isVisible(user.dismissedGroupLife);
    return this.queryChats(test, { sortRules, excludeLocal: true });
  }

  async searchChats(
    text: string,
    {
      chatType = "",
      excludeMemberIdList = false,
      includeReadonly = true,
      searchFromRemote = false,
      includeNotification = false,
    }: SearchChatsOptions = {},
  ): Promise<Chat[]> {
    const words = toSearchWords(text);
    if (words.length === 0) return [];
    // Without it, names in Chinese can't be found by their spelling.
    await loadPinyin().catch(console.warn);
    const excluded = new Set(excludeMemberIdList || []);
    const candidates = this.queryChats(
      (chat) => {
        const { isOne2One, isNotification } = chat;
        if (isNotification && !includeNotification) return false;
        if (isOne2One && searchFromRemote && !chat.isPrivate) return false;
        if (isOne2One ? chatType === "groups" : chatType === "contacts") return false;
        if (chatType === "groups" && !chat.isGroupOrSystem) return false;
        if (isOne2One && excluded.has(chat.theOtherMemberID)) return false;
        return this.canBeFound(chat, includeReadonly);
      },
      { sortRules: false },
    );
    const found = rankChats(candidates, (chat) => {
      const other = chat.isOne2One ? membersStore.getMember(chat.theOtherMemberID) : null;
      return scoreChat(chat, words, other ?? null);
    });
    if (!searchFromRemote) return found;
    const people = await this.searchPeople(words, excluded);
    if (people) return [...found, ...people].sort((a, b) => b.score - a.score);
    // The server can't be reached, so only search the existing chats.
    const local = { chatType, excludeMemberIdList, includeReadonly, includeNotification };
    return this.searchChats(text, local);
  }

  private canBeFound(chat: Chat, includeReadonly: boolean): boolean {
    const user = getCurrentUser();
    if (chat.isDismissed || chat.isMerged) return false;
    return includeReadonly || !user || !chat.isReadonly(user);
  }

  /** Returns undefined if the request fails. */
  private async searchPeople(
    words: readonly string[],
    excluded: ReadonlySet<number>,
  ): Promise<Chat[] | undefined> {
    const user = getCurrentUser();
    if (!user) return [];
    const exclude = [...excluded, user.id];
    const options: MemberSearchOptions = { exclude };
    try {
      const members = await membersStore.searchFromRemote(words.join(" "), options);
      return members
        .filter(({ id }) => !exclude.includes(id))
        .map(({ id, displayName }) => {
          const about = { type: TYPES.one2one, createdBy: user.account, name: displayName };
          const chat = new Chat({ members: [user.id, id], theOtherMemberID: id, ...about });
          chat.score = scoreName(displayName, words);
          return chat;
        });
    } catch (error) {
      console.warn("Search members form server error", error);
      return undefined;
    }
  }

  searchGroupChats(
    text: string,
    { includeReadonly = true, excludeSystemChats = true } = {},
  ): Chat[] {
    const words = toSearchWords(text);
    if (words.length === 0) return [];
    const candidates = this.queryChats(
      (chat) =>
        chat.isGroupOrSystem &&
        !(excludeSystemChats && chat.isSystem) &&
        this.canBeFound(chat, includeReadonly),
      { sortRules: false },
    );
    return rankChats(candidates, (chat) => scoreChat(chat, words));
  }

  /** Returns members with whom the user has chatted or whom they have looked up recently. */
  getRecentContactMembers(limit = RECENT_CONTACTS): Member[] {
    const chats = new Map<Member, Chat>();
    this.forEach((chat) => {
      if (!chat.isOne2One || chat.isLocal || !chat.lastMessageInfo) return;
      const member = membersStore.peekCacheItem(chat.theOtherMemberID);
      if (member && !member.isDeleted) chats.set(member, chat);
    });
    const byAccess = (a: Member, b: Member): number =>
      b.lastAccessTime - a.lastAccessTime || a.id - b.id;
    // Indexes only count within a chat, so compare the ids of the last messages.
    const newestOf = (member: Member): number => chats.get(member)?.lastMessageInfo?.id ?? 0;
    const contacts = [...chats.keys()]
      .sort((a, b) => newestOf(b) - newestOf(a) || byAccess(a, b))
      .slice(0, limit);
    if (contacts.length === limit) return contacts;
    const taken = new Set(contacts);
    const me = getCurrentUserID();
    const since = Date.now() - RECENT;
    const others = membersStore
      .filter((member) => member.id !== me && !taken.has(member) && member.lastAccessTime > since)
      .sort(byAccess);
    return [...contacts, ...others].slice(0, limit);
  }
}
