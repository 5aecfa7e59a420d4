/** All chats of the logged-in user, with the server's data and local data. */
import { registerCommand } from "@/core/commander";
import { onInitedDatabase, onLostDatabase } from "@/core/db";
import type { StoreOptions } from "@/core/db/datastore";
import type { RawValues } from "@/core/db/entity";
import { flushOnLeave } from "@/core/db/write-queue";
import { asStop, type Stop } from "@/core/events";
import { Chat, createOne2OneChatGid, TYPES, toIds } from "@/core/im/chat";
import { onActiveChat } from "@/core/im/chat-active-state";
import { getOne2OneChatGid } from "@/core/im/chat-helper";
import { reportRead } from "@/core/im/chats-server-api";
import { isChatOpened, isWindowFocused } from "@/core/im/opened-chat";
import { onLangChange } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { getCurrentUser, getCurrentUserID, onUserLogout } from "@/core/profile";
import type { Member } from "@/core/profile/member";
import type { User } from "@/core/profile/user";
import { socket } from "@/core/server/app-socket";
import type { MethodParams, ServerMethod } from "@/core/server/server-methods";
import { IdleTaskList } from "@/utils/idle-task-list";
import { isRecord } from "@/utils/is-record";
import { createChat, nameUnnamed } from "./create-chat";
import { ListedChats } from "./listed-chats";
import { mergeChat } from "./merge-chats";

export { createChat } from "./create-chat";
export type { SearchChatsOptions } from "./queries";

declare module "@/core/commander" {
  interface CommandMap {
    fetchPublicChats: [];
  }
}

const PUBLISH = { pause: 100, longestWait: 500 };

export interface StoreChatsOptions extends StoreOptions<Chat, string, RawValues> {
  /** "reset" replaces all chats in the database. */
  readonly putToDatabase?: boolean | "reset";
}

export interface MuteOptions {
  /** Only if the chat is open on the chats page. */
  readonly mustActive?: boolean;
  readonly windowMustFocus?: boolean;
}

const PAIR = /^(\d+)&(\d+)$/;

async function ask<Method extends ServerMethod, Answer>(
  method: Method,
  params: MethodParams<Method>,
  read: (answer: unknown) => Answer,
): Promise<Answer> {
  try {
    return read(await socket.sendAndListen({ method, params }));
  } catch (error) {
    console.warn(`The server has not answered "${method}".`, error);
    return read(undefined);
  }
}

/** Returns the ids of the members, or an empty list if the request fails. */
export const fetchChatMembersFromRemote = (gid: string): Promise<number[]> =>
  ask("chatGetMembers", [gid], (answer) =>
    answer instanceof Chat || isRecord(answer) ? toIds(answer.members) : [],
  );

/** Returns the server's record of a chat, or an empty one if there is none. */
export const fetchChatFromRemote = (gid: string): Promise<RawValues> =>
  ask("chatGetByGid", [gid], (answer) => (isRecord(answer) ? answer : {}));

/** Returns all groups of the company. Only available to super administrators. */
export async function fetchChatListFromRemote(): Promise<unknown> {
  if (!getCurrentUser()?.isSuperAdmin) return {};
  return ask("chatSearch", ["", null, "", true], (answer) => answer ?? {});
}

export class ChatsStore extends ListedChats {
  private readonly idleTasks = new IdleTaskList();
  private readonly fetchingMembers = new Map<string, Promise<ReadonlySet<number>>>();

  constructor(identify?: string) {
    super(Chat.NAME, identify, {
      key: "gid",
      channelDelayTime: PUBLISH.pause,
      channelLongestWait: PUBLISH.longestWait,
    });
  }

  override reset(identify: string): boolean {
    const isOther = super.reset(identify);
    if (isOther) {
      this.idleTasks.cancelAll();
      this.fetchingMembers.clear();
      this.unsaved.clear();
    }
    return isOther;
  }

  /**
   * Creates the record of a chat and merges it with the cached one. Returns a cached record
   * unchanged.
   */
  normalizeItem(data: Chat | RawValues): Chat {
    const chat = createChat(data);
    const held = this.peekCacheItem(chat.gid);
    if (!held || held === chat) return chat;
    mergeChat(chat, data instanceof Chat ? data.$ : data, held);
    chat.carryOver(held);
    return chat;
  }

  override store(
    chats: Chat | RawValues | readonly (Chat | RawValues)[] | null | undefined,
    { putToDatabase = true, skipPublish = false }: StoreChatsOptions = {},
  ): Chat[] {
    const records = this.readRecords(chats);
    if (putToDatabase === "reset") {
      this._cache.clear();
      this.unread.clear();
      this.unsaved.replaceAll();
    }
    const stored = super.store(records, { skipPublish }) ?? [];
    for (const chat of stored) this.unread.follow(chat);
    if (putToDatabase) for (const chat of stored) this.unsaved.add(chat.gid, chat);
    return stored;
  }

  /** Skips chats that can't be read. */
  private readRecords(
    chats: Chat | RawValues | readonly (Chat | RawValues)[] | null | undefined,
  ): Chat[] {
    if (!chats) return [];
    const list = Array.isArray(chats) ? chats : [chats];
    return list.flatMap((data) => {
      try {
        return [this.normalizeItem(data)];
      } catch (error) {
        console.warn("An invalid chat is skipped.", error);
        return [];
      }
    });
  }

  removeChat(gid: string): boolean {
    const chat = this.peekCacheItem(gid);
    if (!chat) return false;
    chat.isDeleted = true;
    this.store(chat);
    this.announceUnread();
    return true;
  }

  /**
   * @param count returns the number of unread messages to count for a chat. Other values count as
   * 0.
   */
  getUnreadMessageCount(count?: (chat: Chat) => unknown): number {
    if (!count) return this.unread.total;
    if (!this.isReady) return 0;
    return this.all.reduce((total, chat) => {
      const value = count(chat);
      return typeof value === "number" && value > 0 ? total + value : total;
    }, 0);
  }

  /** Returns the chats with unread messages, including muted chats. */
  getUnreadChats(): Chat[] {
    return [...this.unread.gids].flatMap((gid) => this.peekCacheItem(gid) ?? []);
  }

  /** Marks a chat read, here and on the server. Returns whether any messages were unread. */
  muteChatUnreadMessages(
    gid: string,
    { mustActive = false, windowMustFocus = false }: MuteOptions = {},
  ): boolean {
    const chat = this.peekCacheItem(gid);
    if (!chat) return false;
    if (mustActive && !isChatOpened(gid)) return false;
    if (windowMustFocus && !isWindowFocused()) return false;
    const hadSavedFiles = chat.fileSavedNoticeCount > 0;
    const hasMoved = chat.muteUnreadMessages();
    if (hasMoved || hadSavedFiles) this.store(chat);
    if (hasMoved) reportRead(chat);
    this.announceUnread(hasMoved);
    return hasMoved;
  }

  /** The next start opens the chat that was opened last. */
  noteOpened(gid: string): void {
    const chat = this.peekCacheItem(gid);
    if (!chat) return;
    chat.lastAccessTime = Date.now();
    this.store(chat, { skipPublish: true });
  }

  /** Updates one-to-one chats when members change their name or leave the company. */
  updateFromMembers(members: readonly Member[]): void {
    // The user's chat with themselves is named after them.
    if (members.some(({ id }) => id === getCurrentUserID())) this.renameUnnamed();
    const changed = members.flatMap(({ cgid, displayName, isDeleted }) => {
      const chat = cgid ? this.peekCacheItem(cgid) : undefined;
      if (!chat?.isOne2One) return [];
      const isRenamed = Boolean(displayName) && chat.name !== displayName;
      const isGone = isDeleted && !chat.isDeleted;
      if (isRenamed) chat.name = displayName;
      if (isGone) {
        chat.isDeleted = true;
        this.muteChatUnreadMessages(chat.gid);
      }
      return isRenamed || isGone ? [chat] : [];
    });
    if (changed.length > 0) this.store(changed);
  }

  /** Updates the names of chats without a name of their own. */
  renameUnnamed(): void {
    const changed = this.filter((chat) => chat.hasDefaultName && nameUnnamed(chat));
    if (changed.length > 0) this.store(changed);
  }

  /**
   * Returns the chat with this gid. Creates a one-to-one chat if it doesn't exist yet. This
   * notifies subscribers, so set `createIfOne2One` to false while rendering.
   */
  getChat(gid: string, createIfOne2One = true, fetchIfMissing = false): Chat | null | undefined {
    const chat = this.peekCacheItem(gid);
    if (chat) return chat;
    const user = getCurrentUser();
    if (!user) return null;
    const [, first, second] = PAIR.exec(gid ?? "") ?? [];
    if (createIfOne2One && first && second) return this.makeOne2One(user, [+first, +second]);
    if (fetchIfMissing) this.fetchMissing(gid, user).catch(console.error);
    return undefined;
  }

  private async fetchMissing(gid: string, user: User): Promise<void> {
    const values = await fetchChatFromRemote(gid);
    if (values.gid !== gid || this.hasCacheItem(gid)) return;
    // Everybody can look at a public group, but only members have it in their chat list.
    const members = toIds(values.members);
    const deleted = members.length > 0 && !members.includes(user.id);
    this.store({ ...values, deleted }, { putToDatabase: false });
  }

  private makeOne2One(user: User, pair: readonly [number, number]): Chat | null {
    if (!pair.includes(user.id)) return null;
    const gid = createOne2OneChatGid(...pair);
    const known = this.peekCacheItem(gid);
    if (known) return known;
    const theOtherMemberID = pair[0] === user.id ? pair[1] : pair[0];
    const about = { type: TYPES.one2one, members: pair, createdBy: user.account };
    const [chat] = this.store({ gid, ...about, theOtherMemberID }, { putToDatabase: false });
    return chat ?? null;
  }

  getContactChat(memberID: number, createIfOne2One = true): Chat | null | undefined {
    if (memberID === getCurrentUserID()) return null;
    return this.getChat(getOne2OneChatGid(memberID), createIfOne2One);
  }

  getChats(gids: readonly string[]): (Chat | null | undefined)[] {
    return gids.map((gid) => this.getChat(gid));
  }

  /**
   * Returns the ids of a chat's members. Those of large groups are fetched when they are needed.
   */
  async tryFetchChatMembers(gid: string): Promise<ReadonlySet<number> | null> {
    const chat = this.getChat(gid);
    if (!chat) return null;
    if (chat.members.size > 0) return chat.members;
    if (chat.isSystem) chat.setMembers(membersStore.allKeys);
    if (chat.members.size > 0) return chat.members;
    let fetching = this.fetchingMembers.get(gid);
    if (!fetching) {
      fetching = this.fetchMembers(gid).finally(() => this.fetchingMembers.delete(gid));
      this.fetchingMembers.set(gid, fetching);
    }
    return fetching;
  }

  private async fetchMembers(gid: string): Promise<ReadonlySet<number>> {
    const options = { name: "fetchChatMembers", timeout: 3000 };
    const members = await this.idleTasks.requestAndWait(
      () => fetchChatMembersFromRemote(gid),
      options,
    );
    return this.peekCacheItem(gid)?.members ?? new Set(members);
  }

  /**
   * Fetches the members of a large group after a change, because the server doesn't say who joined
   * or left.
   */
  renewMembers(gid: string): void {
    const renew = (): unknown =>
      // The user may have left the group.
      this.peekCacheItem(gid)?.isDeleted === false && fetchChatMembersFromRemote(gid);
    this.idleTasks.request(renew, { name: "renewChatMembers", timeout: 3000 });
  }

  /** Fetches the groups that everybody can join. They aren't stored. */
  async fetchPublicChats(): Promise<Chat[]> {
    const fetch = () => socket.sendAndListen("chatGetPublicList");
    const options = { name: "fetchPublicChats", timeout: 1000 };
    const list = await this.idleTasks.requestAndWait(fetch, options);
    return Array.isArray(list) ? list.filter(isRecord).map(createChat) : [];
  }

  async fetchPublicChat(gid: string): Promise<Chat | undefined> {
    return (await this.fetchPublicChats()).find((chat) => chat.gid === gid);
  }
}

export const chatsStore = new ChatsStore();
export default chatsStore;

/** Connects the store to the session, the members and the language. */
export function startChatsStore(): Stop {
  const members = membersStore.subscribeAny((changed) => chatsStore.updateFromMembers(changed));
  return asStop(
    () => membersStore.unsubscribe(members),
    onInitedDatabase((identify) => chatsStore.open(identify)),
    onActiveChat((gid) => chatsStore.noteOpened(gid)),
    onUserLogout(() => chatsStore.unsaved.flush()),
    flushOnLeave(chatsStore.unsaved),
    onLostDatabase(() => chatsStore.saveAll()),
    onLangChange(() => chatsStore.renameUnnamed()),
  );
}

registerCommand("fetchPublicChats", () => chatsStore.fetchPublicChats());

/** For the developer console. */
Object.assign(globalThis, { $chatsStore: chatsStore });
