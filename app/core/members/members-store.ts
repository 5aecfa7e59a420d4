/**
 * Cache of all members that this page has loaded. Look-ups return cached members immediately.
 * Missing and expired ones are read from the database and fetched from the server in the
 * background, and subscribers are notified.
 */
import { db, onInitedDatabase, onLostDatabase, putRows, writeToDatabase } from "@/core/db";
import { DataStore, type StoreOptions } from "@/core/db/datastore";
import type { RawValues } from "@/core/db/entity";
import { asStop, type Stop } from "@/core/events";
import { onLangChange } from "@/core/lang";
import {
  getCurrentUser,
  getCurrentUserID,
  isUserOnline,
  onUserLogin,
  onUserLogout,
} from "@/core/profile";
import { Member } from "@/core/profile/member";
import { socket } from "@/core/server/app-socket";
import { VersionSupport } from "@/core/server/feature-versions";
import { linkMembersStore } from "@/core/server/members-link";
import { type ExtensionAPI, registerExtensionAPI } from "@/utils/extension-runtime";
import { isRecord } from "@/utils/is-record";
import { toList } from "@/utils/list-helper";
import { QuietTimer } from "@/utils/quiet-timer";
import type { ChannelSubscriptionId } from "@/utils/subscription-channel";
import { emitMemberLogout } from ".";
import { NameIndex } from "./name-index";

/** Maximum number of members per request. */
const REQUEST_SIZE = 1000;
const RECENT_ACCESS_LIMIT = 100;

/**
 * When everybody logs in in the morning, changes arrive without a pause. `longestWait` limits the
 * delay.
 */
const PUBLISH = { pause: 500, longestWait: 1000 };
const FETCH = { pause: 1000, longestWait: 2000 };
const READ = { pause: 200, longestWait: 1000 };
const SAVE = { pause: 3000, longestWait: 15_000 };

export interface StoreMembersOptions extends StoreOptions<Member, number, RawValues> {
  readonly putToDatabase?: boolean;
}

export interface MembersStoreOptions {
  /**
   * Pause after the last request for a member before the batch is sent to the server, in
   * milliseconds.
   */
  readonly fetchWaitTime?: number;
}

export interface MemberPager {
  readonly pageID: number;
  readonly recPerPage: number;
  readonly recTotal?: number;
}

export interface MemberSearchOptions {
  /** Only searches this department and those below it. 0 means all. */
  readonly dept?: number;
  /** Only searches the members of the chat with this gid. */
  readonly chat?: string;
  readonly exclude?: readonly number[];
  readonly limit?: number;
  readonly pager?: MemberPager;
}

export interface MemberPage {
  readonly list: Member[];
  readonly pager: unknown;
}

declare module "@/core/server/server-methods" {
  interface ServerMethods {
    userGetList: (ids: readonly number[], zero?: 0) => Member[];
    userSearch: (
      keys: string,
      options: MemberSearchOptions,
      flag: true,
    ) => { data: unknown; pager: unknown };
    /** Only sent by the server. */
    userGetDeleted: () => void;
  }
}

const isFound = <T>(value: T | null | undefined): value is T => Boolean(value);

function cutIntoPieces<T>(list: readonly T[], size: number): (readonly T[])[] {
  return Array.from({ length: Math.ceil(list.length / size) }, (_, index) =>
    list.slice(index * size, (index + 1) * size),
  );
}

async function requestMembers(ids: readonly number[]): Promise<readonly Member[]> {
  const isShort = getCurrentUser()?.isVersionSupport(VersionSupport.userGetListWithoutBasicParam);
  // The handler of the reply stores the members and returns them.
  const members = await socket.sendAndListen({
    method: "userGetList",
    params: isShort ? [ids] : [ids, 0],
  });
  return Array.isArray(members) ? members : [];
}

/** Fetches members from the server and caches them. Members that can't be fetched are omitted. */
export async function fetchMembersFromRemote(ids: readonly number[]): Promise<Member[]> {
  const members: Member[] = [];
  try {
    for (const piece of cutIntoPieces(ids, REQUEST_SIZE)) {
      members.push(...(await requestMembers(piece)));
    }
  } catch (error) {
    console.warn(`Only ${members.length} of ${ids.length} members could be fetched.`, error);
  }
  return members;
}

export class MembersStore extends DataStore<Member, number, RawValues> {
  private readonly fetchTimer: QuietTimer;
  private readonly waiting = new Set<number>();
  private inFlight: ReadonlySet<number> | undefined;
  /** People are waiting whose names aren't known yet. */
  private isUrgent = false;
  private readonly subscribed = new Set<number>();

  private readonly unsaved = new Set<number>();
  private readonly saveTimer = new QuietTimer(() => void this.saveMembersToDatabase(), SAVE);

  private readonly unread = new Set<number>();
  /** Ids that aren't in the database. */
  private readonly unstored = new Set<number>();
  private readonly readTimer = new QuietTimer(() => void this.readWaitingMembers(), READ);

  /** Created by the first search for a name. */
  private names: NameIndex | undefined;

  constructor(identify?: string, { fetchWaitTime = FETCH.pause }: MembersStoreOptions = {}) {
    super("Member", identify, {
      channelDelayTime: PUBLISH.pause,
      channelLongestWait: PUBLISH.longestWait,
      recordRecentAccess: RECENT_ACCESS_LIMIT,
    });
    const { longestWait } = FETCH;
    this.fetchTimer = new QuietTimer(() => this.fetchWaitingMembers(), {
      pause: fetchWaitTime,
      longestWait: Math.max(longestWait, fetchWaitTime),
    });
  }

  override store(
    members: Member | RawValues | readonly (Member | RawValues)[] | null | undefined,
    { putToDatabase = true, ...options }: StoreMembersOptions = {},
  ): Member[] | undefined {
    const stored = super.store(members, { normalizeFunc: normalizeMember, ...options });
    if (!stored) return;
    if (this.names) for (const member of stored) this.names.put(member);
    if (putToDatabase) this.planToSaveMembersToDatabase(stored.map(({ id }) => id));
    return stored;
  }

  /** Updates a member if it is cached. Other members are fetched when they are needed. */
  updateKnown({ status, ...fields }: RawValues): Member | undefined {
    const member = this.peekCacheItem(Number(fields.id));
    if (!member) return undefined;
    member.$set(fields);
    if (typeof status === "number" || (typeof status === "string" && status))
      member.status = status;
    // The status isn't saved in the database, because it changes all day.
    this.store(member, { putToDatabase: Object.keys(fields).length > 1 });
    return member;
  }

  /** Called when the server reports that a colleague has logged out. */
  noteLogout(id: number): void {
    const member = this.updateKnown({ id, status: "unverified" });
    if (member) emitMemberLogout(member);
  }

  /** Names depend on the language, so the next search creates a new index. */
  forgetNames(): void {
    this.names = undefined;
  }

  override deleteCacheItem(id: number): boolean {
    this.names?.remove(id);
    return super.deleteCacheItem(id);
  }

  /** An arrow function, so that it can be passed as a callback. */
  readonly getMember = (id: number): Member | null | undefined => {
    if (!(id > 0)) return null;
    const member = this.getItemFromCache(id);
    if (!member) this.tryQueryMembersFromDatabase([id]);
    if (!member || member.expired) this.fetchFromRemote(id);
    else member.lastAccessTime = Date.now();
    return member;
  };

  /** Returns a placeholder without names if the member isn't cached yet. */
  readonly getMemberOrTemp = (id: number): Member => this.getMember(id) ?? createUnknown(id);

  getMembers(ids: readonly number[]): (Member | undefined)[] {
    const members = this.lookUpMembers(ids);
    for (const [index, id] of ids.entries()) if (members[index]) this.recordRecentAccess(id);
    return members;
  }

  /** Like `getMembers`, but for long lists: doesn't record the members as recently accessed. */
  lookUpMembers(ids: readonly number[]): (Member | undefined)[] {
    const members = ids.map((id) => this.peekCacheItem(id));
    this.tryQueryMembersFromDatabase(ids.filter((_, index) => !members[index]));
    const old = ids.filter((_, index) => members[index]?.expired ?? true);
    if (old.length > 0) this.fetchFromRemote(old);
    return members;
  }

  /** Like `lookUpMembers`, but returns a placeholder without names for unknown members. */
  listMembers(ids: readonly number[]): Member[] {
    return this.lookUpMembers(ids).map((member, index) => member ?? createUnknown(ids[index] ?? 0));
  }

  /** Finds a cached member by "#12", id, account or name. An "@" before the name is ignored. */
  guessMemberInCache(key: string | number): Member | null | undefined {
    if (typeof key === "number") return this.peekCacheItem(key);
    const name = key.startsWith("@") ? key.slice(1) : key;
    if (/^#\d+$/.test(name)) return this.peekCacheItem(Number(name.slice(1)));
    this.names ??= new NameIndex(this._cache.values());
    const id = this.names.find(name);
    return id === undefined ? null : (this.peekCacheItem(id) ?? null);
  }

  /**
   * Returns the member from the cache, the database or the server. An expired record from the
   * database is only used if the server doesn't return the member.
   */
  async asyncGetMember(id: number): Promise<Member | null | undefined> {
    if (!id) return null;
    const cached = this.getItemFromCache(id);
    if (cached) return cached;
    const [stored] = (await this.getMembersFromDatabase(id)) ?? [];
    if (stored && !stored.expired) return stored;
    const [fetched] = await fetchMembersFromRemote([id]);
    return fetched ?? stored;
  }

  async asyncGetMembers(ids: readonly number[]): Promise<(Member | undefined)[] | null> {
    if (ids.length === 0) return null;
    const members = this.getItemsFromCache(ids);
    const missing = ids.filter((_, index) => !members[index]);
    if (missing.length === 0) return members;
    await this.getMembersFromDatabase(missing);
    const fetched = new Map(
      (await fetchMembersFromRemote(ids)).map((member) => [member.id, member]),
    );
    return ids.map((id) => fetched.get(id) ?? this.peekCacheItem(id));
  }

  /** Searches members on the server. Returns a pager if the options contain one. */
  searchFromRemote(
    keys: string,
    options: MemberSearchOptions & { readonly pager: MemberPager },
  ): Promise<MemberPage>;
  searchFromRemote(keys: string, options?: MemberSearchOptions): Promise<Member[]>;
  async searchFromRemote(
    keys: string,
    options: MemberSearchOptions = {},
  ): Promise<Member[] | MemberPage> {
    const reply = await socket.sendAndListen({
      method: "userSearch",
      // With narrow letters and digits, as accounts and most names have them.
      params: [keys.normalize("NFKC"), options, true],
    });
    const { data, pager } = isRecord(reply) ? reply : {};
    const ids: readonly number[] = Array.isArray(data) ? data : [];
    const cached = this.getItemsFromCache(ids).filter(isFound);
    const missing = ids.filter((id) => !this.hasCacheItem(id));
    const list = [...cached, ...(await fetchMembersFromRemote(missing))];
    return options.pager ? { list, pager } : list;
  }

  /** Adds members to the next batch that is fetched. */
  fetchFromRemote(ids: number | readonly number[]): void {
    for (const id of toList(ids)) if (!this.inFlight?.has(id)) this.waiting.add(id);
    if (!this.inFlight) this.fetchTimer.restart();
  }

  private get canFetch(): boolean {
    return Boolean(isUserOnline()) && socket.isConnected;
  }

  private async fetchWaitingMembers(): Promise<void> {
    if (this.canFetch) {
      const batch = new Set(this.waiting);
      const { isUrgent } = this;
      this.isUrgent = false;
      this.inFlight = batch;
      this.waiting.clear();
      await this.fetchBatch(batch);
      // Another account has logged in, which has a batch of its own.
      if (this.inFlight !== batch) return;
      this.inFlight = undefined;
      if (isUrgent) this.channel.publishNow([]);
    }
    if (this.waiting.size > 0) this.fetchTimer.restart();
    if (this.isUrgent) this.fetchWithoutPause();
  }

  /** The screen shows these people without a name until they arrive. */
  private fetchWithoutPause(): void {
    this.isUrgent = this.waiting.size > 0;
    if (!this.isUrgent || this.inFlight || !this.canFetch) return;
    this.fetchTimer.cancel();
    void this.fetchWaitingMembers();
  }

  private async fetchBatch(batch: ReadonlySet<number>): Promise<void> {
    for (const piece of cutIntoPieces([...batch], REQUEST_SIZE)) {
      const members = this.canFetch ? await this.subscribeAndFetch(piece) : [];
      if (this.inFlight !== batch) return;
      // The connection was lost. These members are fetched after the next login.
      if (members.length === 0 && !this.canFetch) for (const id of piece) this.waiting.add(id);
    }
  }

  private subscribeAndFetch(ids: readonly number[]): Promise<Member[]> {
    this.subscribeUpdates(ids);
    for (const id of ids) this.subscribed.add(id);
    return fetchMembersFromRemote(ids);
  }

  /** Asks the server for notifications when these members change. */
  private subscribeUpdates(ids: readonly number[]): void {
    socket.subscribeUser("userupdate", ids).catch((error: unknown) => {
      console.warn(`Subscribing to changes of ${ids.length} members has failed.`, error);
    });
  }

  /**
   * Subscriptions end with the connection, so a new connection has to repeat them. The members on
   * the screen are fetched again, because nothing has reported their changes in the meantime.
   */
  renewSubscriptions(): void {
    if (this.subscribed.size > 0) this.subscribeUpdates([...this.subscribed]);
    this.lookUpMembers(this.allKeys.filter((id) => this.channel.getSubscription(id)));
  }

  tryQueryMembersFromDatabase(ids: readonly number[]): void {
    const { size } = this.unread;
    for (const id of ids) if (!this.unstored.has(id)) this.unread.add(id);
    if (this.unread.size > size) this.readTimer.restart();
  }

  private async readWaitingMembers(): Promise<void> {
    const ids = [...this.unread];
    this.unread.clear();
    const { identify } = this;
    const members = await this.getMembersFromDatabase(ids);
    if (!members || identify !== this.identify) return;
    const unknown = ids.filter((_, index) => !members[index]);
    for (const id of unknown) this.unstored.add(id);
    if (unknown.length > 0) this.fetchWithoutPause();
  }

  /**
   * Returns a member or null for each id, or undefined if the database can't be read. Cached
   * members aren't replaced.
   */
  async getMembersFromDatabase(
    ids: number | readonly number[],
  ): Promise<(Member | null)[] | undefined> {
    const { identify } = this;
    const table = db.database?.identify === identify ? db.members : null;
    const keys = toList(ids);
    if (!table || keys.length === 0) return;
    const rows = await table.bulkGet([...keys]).catch((error: unknown) => {
      // The members can still be fetched from the server.
      console.warn(`${keys.length} members could not be read from the database.`, error);
    });
    if (!rows || identify !== this.identify) return;
    const members = rows.map((row, index) => {
      const cached = this.peekCacheItem(keys[index] ?? 0);
      return cached ?? (row ? readMember(row) : null);
    });
    const read = members.filter(isFound).filter(({ id }) => !this.hasCacheItem(id));
    this.store(read, { putToDatabase: false });
    return members;
  }

  async loadRecentAccessMembersFromDatabase(): Promise<void> {
    await this.getMembersFromDatabase(this.recentAccessList);
  }

  planToSaveMembersToDatabase(ids: readonly number[]): void {
    for (const id of ids) this.unsaved.add(id);
    this.saveTimer.restart();
  }

  async saveMembersToDatabase(): Promise<void> {
    if (this.unsaved.size === 0) return;
    const members = [...this.unsaved].map((id) => this.peekCacheItem(id)).filter(isFound);
    this.unsaved.clear();
    // `memberForm` excludes the private fields of the logged-in user.
    const rows = members.map(({ memberForm }) => memberForm);
    try {
      await writeToDatabase(this.identify, ({ members: table }) => putRows(table, rows));
    } catch (error) {
      console.collapse("STORE.Member", "redBg", "save members to memberTable Error", "redPale");
      console.log("error", error);
      console.log("count", rows.length);
      console.groupEnd();
    }
  }

  /** Keeps the waiting requests if the same account logs in again. */
  override reset(identify: string): boolean {
    const isOther = super.reset(identify);
    const { inFlight } = this;
    this.inFlight = undefined;
    this.isUrgent = false;
    if (isOther) {
      this.forgetNames();
      this.fetchTimer.cancel();
      this.readTimer.cancel();
      for (const ids of [this.waiting, this.unread, this.unstored, this.subscribed]) ids.clear();
    } else if (inFlight) {
      // The old connection won't return these members, and no other batch is sent while this one is
      // in flight.
      this.fetchFromRemote([...inFlight]);
    }
    return isOther;
  }
}

const createUnknown = (id: number): Member =>
  new Member({ id, status: "offline", realname: "", account: "" });

/** Converts the value to a member and sets the gid of the one-to-one chat with the user. */
function normalizeMember(value: Member | RawValues): Member {
  const member = value instanceof Member ? value : new Member(value);
  const me = getCurrentUserID();
  if (me && member.id !== me) member.cgid ??= [me, member.id].map(String).sort().join("&");
  return member;
}

/**
 * Stored members may be out of date. They are marked as expired, so that the first access fetches
 * them.
 */
function readMember(row: RawValues): Member {
  const member = new Member(row);
  member.expired = true;
  return member;
}

export const membersStore = new MembersStore();
export default membersStore;

/** Connects the store to the session's events. */
export const startMembersStore = (): Stop =>
  asStop(
    linkMembersStore(membersStore),
    onInitedDatabase((identify) => membersStore.reset(identify)),
    onLostDatabase(() => membersStore.planToSaveMembersToDatabase(membersStore.allKeys)),
    onUserLogin((_, error) => void (error || membersStore.renewSubscriptions())),
    onUserLogout(() => membersStore.saveMembersToDatabase()),
    onLangChange(() => membersStore.forgetNames()),
  );

const viewOf = (member: Member | null | undefined): object | null | undefined =>
  member?.memberProxy;
const viewsOf = (members: readonly (Member | undefined)[]): (object | null | undefined)[] =>
  members.map(viewOf);

const extensionOperations: Readonly<Record<string, NonNullable<ExtensionAPI["func"]>>> = {
  getMember: (id: number) => viewOf(membersStore.getMember(id)),
  getMembers: (ids: readonly number[]) => viewsOf(membersStore.getMembers(ids)),
  subscribe: (ids: number | readonly number[], listener: (changed: unknown) => unknown) =>
    typeof ids === "number"
      ? membersStore.subscribe(ids, (member) => listener(viewOf(member)))
      : membersStore.subscribe(ids, (members) => listener(viewsOf(members))),
  subscribeAny: (listener: (changed: unknown) => unknown) =>
    membersStore.subscribeAny((members) => listener(viewsOf(members))),
  unsubscribe: (id: ChannelSubscriptionId) => membersStore.unsubscribe(id),
};
for (const [name, func] of Object.entries(extensionOperations)) {
  registerExtensionAPI({ name: `members.${name}`, level: 3, func });
}
