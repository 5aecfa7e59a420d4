/**
 * Looks up messages in memory, then in the database, then on the server. Messages that don't exist
 * are only requested once.
 */
import type { StoredRow } from "@/core/db/database";
import { DataStore, type StoreOptions } from "@/core/db/datastore";
import type { RawValues } from "@/core/db/entity";
import { NOTIFICATION_CHAT_GID } from "@/core/im/chat";
import { ChatMessage, isLocalMessageID } from "@/core/im/chat-message";
import { chatsStore } from "@/core/im/chats-store";
import { isChatOpened } from "@/core/im/opened-chat";
import { getCurrentUser } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { VersionSupport } from "@/core/server/feature-versions";
import type { MethodParams } from "@/core/server/server-methods";
import { isRecord } from "@/utils/is-record";
import { QuietTimer } from "@/utils/quiet-timer";
import { logFailure } from "./log-failure";
import { type MessageInput, readRows } from "./records";
import { readRowsByID, readRowsByUnionID } from "./rows";

export type KeyBy = "id" | "index";

const PUBLISH = { pause: 120, longestWait: 500 };
const LOAD = { pause: 200, longestWait: 400 };
/** Time after a download in which the database is still writing. */
const AFTER_HISTORY = 2000;

export interface StoreMessagesOptions extends StoreOptions<ChatMessage, number, RawValues> {
  /** Also store messages of unknown chats. */
  readonly skipChatFilter?: boolean;
  readonly putToDatabase?: boolean;
  /**
   * The server has just sent the messages, as new or as missed ones. Only these are reported as
   * new.
   */
  readonly isNews?: boolean;
  /** Notify subscribers immediately, because the user is waiting for the messages. */
  readonly publishNow?: boolean;
}

export interface LookUpOptions {
  readonly keyBy?: KeyBy;
  readonly skipChatFilter?: boolean;
  /** Reject if the server request fails, instead of omitting the messages. */
  readonly failOnError?: boolean;
}

const toRecords = (value: unknown): RawValues[] =>
  Array.isArray(value) ? value.filter(isRecord) : [];

const isFound = <T>(value: T | null | undefined): value is T => Boolean(value);

const nameKey = (key: number, cgid: string, keyBy: KeyBy): string =>
  keyBy === "id" ? `${key}` : `${cgid}@${key}`;

export abstract class MessageLookUp extends DataStore<ChatMessage, number, RawValues> {
  /** Message ids by "<chat>@<index>". */
  readonly unionIdMap = new Map<string, number>();
  /** Requested messages that aren't loaded yet, by type of key and by chat. */
  private readonly wanted = {
    id: new Map<string, Set<number>>(),
    index: new Map<string, Set<number>>(),
  };
  /** Keys that neither the database nor the server knows; requested once per connection. */
  private nowhere = new Set<string>();
  private notSaved = new Set<string>();
  private readonly loadTimer = new QuietTimer(() => void this.loadWanted(), LOAD);
  /** A complete history is being downloaded. Other requests wait for it. */
  private isDownloading = false;
  private downloadEnd: ReturnType<typeof setTimeout> | undefined;

  constructor(identify?: string) {
    super(ChatMessage.NAME, identify, {
      channelDelayTime: PUBLISH.pause,
      channelLongestWait: PUBLISH.longestWait,
    });
  }

  abstract override store(
    records: MessageInput | readonly MessageInput[] | null | undefined,
    options?: StoreMessagesOptions,
  ): ChatMessage[] | undefined;

  protected forgetLookUps(isOtherAccount: boolean): void {
    this.nowhere = new Set();
    this.notSaved = new Set();
    if (!isOtherAccount) return;
    this.unionIdMap.clear();
    for (const wanted of Object.values(this.wanted)) wanted.clear();
  }

  /** A message that has arrived can be looked up again, even if it was missing before. */
  protected forgetMiss({ id, unionId }: ChatMessage): void {
    for (const missing of [this.nowhere, this.notSaved]) {
      if (missing.size === 0) continue;
      missing.delete(nameKey(id, "", "id"));
      missing.delete(unionId);
    }
  }

  private peekBy(key: number, cgid: string, keyBy: KeyBy): ChatMessage | undefined {
    const id = keyBy === "id" ? key : this.unionIdMap.get(`${cgid}@${key}`);
    return id === undefined ? undefined : this.peekCacheItem(id);
  }

  /**
   * Returns a message from memory. If it is missing, it is read from the database and subscribers
   * are notified.
   */
  getMessage(key: number, cgid = "", keyBy: KeyBy = "id"): ChatMessage | undefined {
    const message = this.peekBy(key, cgid, keyBy);
    if (message) message.lastAccessTime = Date.now();
    else if (key && this.isDownloading) this.want([key], cgid, keyBy);
    else if (key) this.readSaved(key, cgid, keyBy);
    return message;
  }

  /** Only reads the database once, even if the message is rendered repeatedly. */
  private readSaved(key: number, cgid: string, keyBy: KeyBy): void {
    const name = nameKey(key, cgid, keyBy);
    if (this.nowhere.has(name) || this.notSaved.has(name)) return;
    this.notSaved.add(name);
    this.getMessagesFromDatabase(cgid, [key], keyBy).then((found) => {
      if (found && found.length > 0) this.notSaved.delete(name);
    }, console.error);
  }

  /**
   * Returns messages in the order of the keys. Missing ones are loaded, and subscribers are
   * notified.
   */
  getMessages(
    keys: readonly number[],
    cgid = "",
    keyBy: KeyBy = "id",
  ): (ChatMessage | undefined)[] {
    const messages = keys.map((key) => this.peekBy(key, cgid, keyBy));
    const missing = keys.filter((key, place) => key && !messages[place]);
    if (missing.length > 0) this.want(missing, cgid, keyBy);
    return messages;
  }

  private want(keys: readonly number[], cgid: string, keyBy: KeyBy): void {
    const unknown = keys.filter((key) => !this.nowhere.has(nameKey(key, cgid, keyBy)));
    if (unknown.length === 0) return;
    const wanted = this.wanted[keyBy].get(cgid) ?? new Set();
    for (const key of unknown) wanted.add(key);
    this.wanted[keyBy].set(cgid, wanted);
    if (!this.isDownloading) this.loadTimer.restart();
  }

  private async loadWanted(): Promise<void> {
    for (const keyBy of ["id", "index"] as const) {
      const byChat = [...this.wanted[keyBy]];
      this.wanted[keyBy].clear();
      byChat.sort(([a], [b]) => Number(isChatOpened(b)) - Number(isChatOpened(a)));
      for (const [cgid, keys] of byChat) await this.asyncGetMessages(cgid, [...keys], keyBy);
    }
  }

  async asyncGetMessage(
    cgid: string,
    key: number,
    keyBy: KeyBy = "id",
  ): Promise<ChatMessage | null | undefined> {
    if (!key) return null;
    const [message] = await this.asyncGetMessages(cgid, [key], keyBy);
    return message;
  }

  /** Returns messages in the order of the keys, from memory, the database or the server. */
  async asyncGetMessages(
    cgid: string,
    keys: readonly number[],
    keyBy: KeyBy = "id",
    options: LookUpOptions = {},
  ): Promise<(ChatMessage | undefined)[]> {
    const found = new Map<number, ChatMessage>();
    const add = (messages: readonly ChatMessage[] = []) => {
      for (const message of messages) found.set(message[keyBy], message);
    };
    const findMissing = () => keys.filter((key) => key && !found.has(key));
    add(keys.map((key) => this.peekBy(key, cgid, keyBy)).filter(isFound));
    const unread = findMissing();
    if (unread.length > 0) add(await this.getMessagesFromDatabase(cgid, unread, keyBy));
    const missing = findMissing().filter((key) => !isLocalMessageID(key));
    // Fractional indexes belong to notifications that are only saved locally. The server would
    // refuse the request.
    const halves = missing.filter((key) => !Number.isInteger(key));
    for (const key of halves) this.nowhere.add(nameKey(key, cgid, keyBy));
    const unknown = missing.filter((key) => !this.nowhere.has(nameKey(key, cgid, keyBy)));
    if (unknown.length > 0 && cgid) {
      const { nowhere } = this;
      const fetched = await this.getMessagesFromRemote(cgid, unknown, { ...options, keyBy });
      add(fetched);
      // The server has replied, so messages that are missing in the reply don't exist.
      const unsaid = fetched ? unknown.filter((key) => !found.has(key)) : [];
      for (const key of unsaid) nowhere.add(nameKey(key, cgid, keyBy));
    }
    return keys.map((key) => found.get(key));
  }

  /** Returns undefined if another account has logged in in the meantime. */
  async getMessagesFromDatabase(
    cgid: string,
    keys: readonly number[],
    keyBy: KeyBy = "id",
  ): Promise<ChatMessage[] | undefined> {
    // Notifications are only loaded page by page.
    if (cgid === NOTIFICATION_CHAT_GID) return [];
    const { identify } = this;
    let rows: readonly StoredRow[];
    try {
      rows =
        keyBy === "id"
          ? await readRowsByID(keys)
          : await readRowsByUnionID(keys.map((key) => `${cgid}@${key}`));
    } catch (error) {
      console.warn(`${keys.length} messages could not be read from the database.`, error);
      return [];
    }
    if (identify !== this.identify) return undefined;
    const known = rows.map(({ id }) => this.peekCacheItem(Number(id)));
    const read = this.store(
      rows.filter((_, place) => !known[place]),
      { putToDatabase: false },
    );
    return [...known.filter(isFound), ...(read ?? [])];
  }

  /** Returns undefined if the request fails. */
  async getMessagesFromRemote(
    cgid: string,
    keys: readonly number[],
    { skipChatFilter = false, keyBy = "id", failOnError = false }: LookUpOptions = {},
  ): Promise<ChatMessage[] | undefined> {
    const isByIndex = keyBy === "index";
    if (isByIndex && cgid === NOTIFICATION_CHAT_GID) return [];
    const { identify } = this;
    const namesChat = getCurrentUser()?.isVersionSupport(VersionSupport.messageGetListWithGid);
    const method = isByIndex ? "messageGetListByIndexes" : "messageGetList";
    let records: readonly RawValues[];
    try {
      const params: MethodParams<typeof method> = namesChat ? [cgid, keys] : [keys];
      records = toRecords(await socket.sendAndListen({ method, params }));
    } catch (error) {
      if (failOnError) throw error;
      logFailure("fetch messages Error", error, [cgid, keys]);
      return undefined;
    }
    if (identify !== this.identify) return undefined;
    if (!chatsStore.getChat(cgid)) return readRows(records);
    return this.store(records, { skipChatFilter }) ?? [];
  }

  /** Returns whether neither the database nor the server has a message with this index. */
  isNowhere(cgid: string, index: number): boolean {
    // Called for each message of a list. The set is usually empty.
    return this.nowhere.size > 0 && this.nowhere.has(nameKey(index, cgid, "index"));
  }

  beginDownload(): void {
    clearTimeout(this.downloadEnd);
    this.isDownloading = true;
  }

  /** Loads the messages that views have requested during the download. */
  endDownload(): void {
    clearTimeout(this.downloadEnd);
    this.downloadEnd = setTimeout(() => {
      this.isDownloading = false;
      this.loadTimer.restart();
    }, AFTER_HISTORY);
  }
}
