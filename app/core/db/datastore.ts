import { DelayAction } from "@/utils/delay-action";
import { toList } from "@/utils/list-helper";
import { getStoreItem, setStoreItem } from "@/utils/store";
import type { ChannelEvent, ChannelSubscriptionId } from "@/utils/subscription-channel";
import { DataChannel } from "./data-channel";

const RECENT_ACCESS_SAVE_DELAY = 3000;

export interface DataStoreOptions {
  /** Name of the field that contains a record's key. */
  readonly key?: string;
  /** Time without changes before subscribers are notified, in milliseconds. */
  readonly channelDelayTime?: number;
  /** Maximum delay of notifications in milliseconds. */
  readonly channelLongestWait?: number;
  /** Number of recently read keys to store per account; 0 disables it. */
  readonly recordRecentAccess?: number;
}

export interface StoreOptions<
  Item extends object,
  Key extends ChannelEvent = string | number,
  Raw extends object = Item,
> {
  /** Creates a record from raw data, or merges it into the cached one. */
  readonly normalizeFunc?: (record: Item | Raw, store: DataStore<Item, Key, Raw>) => Item;
  /** Doesn't notify subscribers. */
  readonly skipPublish?: boolean;
}

/**
 * Caches the records of one type for the current account, and notifies subscribers of changes. Each
 * store loads and saves its records itself.
 *
 * @typeParam Raw type of raw data that the store accepts in addition to records
 */
export class DataStore<
  Item extends object,
  Key extends ChannelEvent = string | number,
  Raw extends object = Item,
> {
  protected readonly _name: string;
  protected _identify: string | undefined;
  protected readonly _key: string;
  protected readonly _cache = new Map<Key, Item>();
  protected readonly _channel: DataChannel<Item>;
  protected readonly _recentAccessLimit: number;
  protected _recentAccessList: Key[] = [];
  protected readonly _recentAccessSaveTask: DelayAction<[], void>;

  constructor(
    name: string,
    identify?: string | null,
    {
      key = "id",
      channelDelayTime = 500,
      channelLongestWait,
      recordRecentAccess = 0,
    }: DataStoreOptions = {},
  ) {
    this._name = name;
    this._identify = identify ?? undefined;
    this._key = key;
    this._channel = new DataChannel({
      key,
      delayTime: channelDelayTime,
      ...(channelLongestWait && { longestWait: channelLongestWait }),
    });
    this._recentAccessLimit = recordRecentAccess;
    this._recentAccessSaveTask = new DelayAction(
      () => this.saveRecentAccessList(),
      RECENT_ACCESS_SAVE_DELAY,
    );
    if (this._identify) this._recentAccessList = this.loadRecentAccessList();
  }

  /** Number of changes that subscribers have been or will be notified of. */
  get changeCount(): number {
    return this._channel.changeCount;
  }

  get channel(): DataChannel<Item> {
    return this._channel;
  }

  get size(): number {
    return this._cache.size;
  }

  get identify(): string | undefined {
    return this._identify;
  }

  get all(): Item[] {
    return [...this._cache.values()];
  }

  get allKeys(): Key[] {
    return [...this._cache.keys()];
  }

  /** Recently read keys, the latest first. */
  get recentAccessList(): readonly Key[] {
    return this._recentAccessList;
  }

  /** An arrow function, so that it can be passed as a callback. */
  readonly getItemFromCache = (key: Key): Item | undefined => {
    const item = this._cache.get(key);
    if (item) this.recordRecentAccess(key);
    return item;
  };

  /** Reads a record without adding it to the recently read ones. */
  peekCacheItem(key: Key): Item | undefined {
    return this._cache.get(key);
  }

  getItemsFromCache(keys: readonly Key[]): (Item | undefined)[] {
    return keys.map(this.getItemFromCache);
  }

  hasCacheItem(key: Key): boolean {
    return this._cache.has(key);
  }

  /** Removes a record without notifying subscribers. */
  deleteCacheItem(key: Key): boolean {
    return this._cache.delete(key);
  }

  /** Caches records, notifies subscribers and returns the cached records. */
  store(
    records: Item | Raw | readonly (Item | Raw)[] | null | undefined,
    { normalizeFunc, skipPublish = false }: StoreOptions<Item, Key, Raw> = {},
  ): Item[] | undefined {
    if (!records) return;
    const items: Item[] = [];
    for (const record of toList(records)) {
      const item = normalizeFunc ? normalizeFunc(record, this) : (record as Item);
      this._cache.set(this.keyOf(item), item);
      items.push(item);
    }
    if (items.length === 0) return;
    if (!skipPublish) this._channel.publish(items);
    return items;
  }

  subscribe(key: Key, listener: (item: Item) => unknown): ChannelSubscriptionId;
  subscribe(
    keys: readonly Key[],
    listener: (items: readonly (Item | undefined)[]) => unknown,
  ): ChannelSubscriptionId;
  subscribe(
    keys: Key | readonly Key[],
    listener: (changed: never) => unknown,
  ): ChannelSubscriptionId {
    this.beforeSubscribe?.(keys, listener);
    const id =
      typeof keys === "object"
        ? this._channel.subscribeSome(keys, listener as (items: readonly unknown[]) => unknown)
        : this._channel.subscribe(keys, listener as (item: unknown) => unknown);
    this.afterSubscribe?.(keys, id);
    return id;
  }

  /** Removes one or several subscriptions. Returns whether they existed. */
  unsubscribe(id: ChannelSubscriptionId): boolean;
  unsubscribe(ids: readonly ChannelSubscriptionId[]): boolean[];
  unsubscribe(ids: ChannelSubscriptionId | readonly ChannelSubscriptionId[]): boolean | boolean[] {
    const answer = this._channel.unsubscribe(ids);
    this.afterUnsubscribe?.(ids, answer);
    return answer;
  }

  subscribeAny(listener: (items: readonly Item[]) => unknown): ChannelSubscriptionId {
    return this._channel.subscribeAny(listener);
  }

  filter(predicate: (item: Item, key: Key) => boolean): Item[] {
    const found: Item[] = [];
    for (const [key, item] of this._cache) if (predicate(item, key)) found.push(item);
    return found;
  }

  /** Calls the visitor for each record until it returns false. */
  forEach(visitor: (item: Item, key: Key) => unknown): void {
    for (const [key, item] of this._cache) if (visitor(item, key) === false) return;
  }

  /**
   * Sets the account of the store. If it is a different one, the records are removed; otherwise
   * they are marked as expired. Subscriptions remain.
   */
  reset(identify: string): boolean {
    if (identify === this._identify) {
      for (const item of this._cache.values()) Object.assign(item, { expired: true });
      return false;
    }
    this._recentAccessSaveTask.cancel();
    if (this._recentAccessList.length > 0) this.saveRecentAccessList();
    this._identify = identify;
    this._cache.clear();
    this._channel.clearPublications();
    this._recentAccessList = this.loadRecentAccessList();
    return true;
  }

  recordRecentAccess(keys: Key | readonly Key[]): boolean {
    if (this._recentAccessLimit <= 0) return false;
    for (const key of toList(keys)) {
      const place = this._recentAccessList.indexOf(key);
      if (place >= 0) this._recentAccessList.splice(place, 1);
      this._recentAccessList.unshift(key);
    }
    this._recentAccessList.splice(this._recentAccessLimit);
    this._recentAccessSaveTask.do();
    return true;
  }

  /** Errors are only logged, because the list isn't essential. */
  saveRecentAccessList(): void {
    if (this._recentAccessLimit <= 0 || !this._identify) return;
    try {
      setStoreItem(this.recentAccessKey, this._recentAccessList);
    } catch (error) {
      console.warn(`The recently used entries of "${this._name}" could not be saved.`, error);
    }
  }

  protected beforeSubscribe?(keys: Key | readonly Key[], listener: unknown): void;
  protected afterSubscribe?(keys: Key | readonly Key[], id: ChannelSubscriptionId): void;
  protected afterUnsubscribe?(
    ids: ChannelSubscriptionId | readonly ChannelSubscriptionId[],
    answer: boolean | boolean[],
  ): void;

  private keyOf(item: object): Key {
    return Reflect.get(item, this._key);
  }

  private get recentAccessKey(): string {
    return `DATASTORE::${this._identify}::${this._name}`;
  }

  private loadRecentAccessList(): Key[] {
    if (this._recentAccessLimit <= 0) return [];
    const stored = getStoreItem(this.recentAccessKey, []);
    if (Array.isArray(stored)) return stored.slice(0, this._recentAccessLimit);
    console.warn(`The recently used entries of "${this._name}" were damaged and have been reset.`);
    return [];
  }
}
