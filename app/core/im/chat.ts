/** One conversation of the logged-in user, and who may do what in it. */
import { Entity, type RawValues } from "@/core/db/entity";
import type { Schema } from "@/core/db/schema";
import { getCurrentUser } from "@/core/profile";
import { TIME_DAY } from "@/utils/date-helper";
import {
  createProxyHandler,
  createProxyPropertiesMap,
  type ProxyPropertiesMap,
} from "@/utils/proxy-helper";
import type { Bulletin, ChatMessage, PlainMessage } from "./chat-message";
import { isAllowed, type Person, type Right } from "./chat-permissions";
import { type ChatAvatar, type ChatFields, chatSchema, toIds } from "./chat-schema";
import { addIndexes, closeGaps } from "./index-list";
import {
  type LatestMessagesOptions,
  type LatestMessagesUpdate,
  readLatestMessages,
} from "./latest-messages";
import { getLastLocalNotification } from "./local-notifications";

export { type ChatAvatar, toIds } from "./chat-schema";
export type { LatestMessagesOptions, LatestMessagesUpdate } from "./latest-messages";

export const TYPES = {
  /** Two people, or somebody with themselves. */
  one2one: "one2one",
  group: "group",
  /** All members of the company. */
  system: "system",
  /** The notification chat. */
  robot: "robot",
  /** The user's own bot. */
  bot: "bot",
} as const;
export type ChatType = keyof typeof TYPES;

export const COMMITTERS_TYPES = {
  admins: "admins",
  whitelist: "whitelist",
  all: "all",
} as const;
export type CommittersType = keyof typeof COMMITTERS_TYPES;

export const NOTIFICATION_CHAT_GID = "notification";

/** Sorted as texts: 9 and 10 give "10&9". */
export const createOne2OneChatGid = (a: number | string, b: number | string): string =>
  [String(a), String(b)].sort().join("&");

export const getTavobotGid = (userID: number | string): string => `${userID}&tavobot`;

const EVERYBODY = "$ALL";
const ADMINS = "$ADMINS";
const DEFAULT_VISIBLE_DAYS = 90;

const chatProperties = createProxyPropertiesMap<Chat>([
  "gid",
  "id",
  "type",
  "name",
  "createdDate",
  "ownedBy",
  "createdBy",
  "editedDate",
  "lastActiveTime",
  "dismissDate",
  "star",
  "mute",
  "public",
  "archiveDate",
  { name: "admins", get: ({ admins }) => new Set(admins) },
  { name: "members", get: ({ members }) => new Set(members) },
  { name: "pinnedMessages", get: ({ pinnedMessages }) => [...pinnedMessages] },
  "committers",
  "category",
  { name: "freeze", get: ({ frozen }) => frozen },
  "adminInvite",
  { name: "avatar", get: ({ avatar }) => structuredClone(avatar) },
]);

export class Chat extends Entity {
  static override readonly NAME: string = "Chat";
  static override readonly SCHEMA: Schema = chatSchema;
  static readonly TYPES = TYPES;
  static readonly COMMITTERS_TYPES = COMMITTERS_TYPES;
  static override readonly PROXY_PROPERTIES: ProxyPropertiesMap<never> = chatProperties;
  static override readonly PROXY_HANDLER: ProxyHandler<Chat> = createProxyHandler(chatProperties);

  declare readonly fields: ChatFields;

  /** Unsent text of the send box. */
  draft: unknown;
  /** How well the chat answers the last search. */
  score = 0;
  /** The spelling of the name, once somebody has searched. */
  pinyin: string | undefined;
  /** How many files of the chat were saved since it was last read. */
  fileSavedNoticeCount = 0;
  /** Has to be taken anew from the server's list. */
  expired = false;

  private shownIndexes: readonly number[] = [];
  /** Unread indexes that count as read: recalled, or meant for others. */
  private readonly passedOver = new Set<number>();

  constructor(values?: RawValues | null) {
    super(values, Chat.NAME);
    const { latestMessageIndexes } = this.$;
    Reflect.deleteProperty(this.$, "latestMessageIndexes");
    if (Array.isArray(latestMessageIndexes)) this.shownIndexes = latestMessageIndexes;
    const { lastMessageIndex } = this;
    if (this.shownIndexes.length === 0 && lastMessageIndex) this.shownIndexes = [lastMessageIndex];
  }

  override get schema(): Schema {
    return Chat.SCHEMA;
  }

  override get proxyHandler(): ProxyHandler<Chat> {
    return Chat.PROXY_HANDLER;
  }

  /** The gid of a one-to-one chat and its members are made of each other. */
  override ensureGid(): void {
    const { gid } = this.$;
    if (!this.isOne2One) {
      super.ensureGid();
      return;
    }
    const { members } = this;
    if (gid) {
      if (members.size !== 2) this.setMembers(toIds(String(gid).split("&")));
      return;
    }
    const [first, second] = members;
    if (members.size !== 2 || first === undefined || second === undefined) {
      throw new Error("One2One chat gid error.");
    }
    this.$.gid = createOne2OneChatGid(first, second);
  }

  /** The stored form. What is missing here comes again with the server's list. */
  override plain(): Record<string, unknown> {
    const { id, gid, type, name, createdDate, createdBy, ownedBy, editedDate } = this;
    const { lastActiveTime, lastAccessTime, dismissDate, star, mute, archiveDate } = this;
    const { admins, members, pinnedMessages, category, lastReadMessageIndex } = this;
    const { theOtherMemberID, bulletins, localMessages, adminInvite } = this;
    const { committers, freeze, deleted, lastMessageInfo } = this.$;
    const avatar = Chat.plainAvatar(this.avatar);
    return {
      ...{ id, gid, type, name, createdDate, createdBy, ownedBy, editedDate, lastActiveTime },
      ...{ lastAccessTime, dismissDate, star, mute, public: this.public, archiveDate, admins },
      ...{ members, pinnedMessages, committers, category, freeze, deleted, lastMessageInfo },
      ...{ lastReadMessageIndex, theOtherMemberID, bulletins, localMessages, adminInvite },
      ...(avatar !== undefined && { avatar }),
    };
  }

  static plainAvatar(avatar: unknown): string | undefined {
    if (!avatar) return undefined;
    return typeof avatar === "string" ? avatar : JSON.stringify(avatar);
  }

  // Kind and state

  get type(): ChatType {
    const type = this.$get("type");
    if (type) return type as ChatType;
    return this.members.size === 2 ? TYPES.one2one : TYPES.group;
  }

  set type(type: ChatType) {
    this.$set("type", type);
  }

  get isOne2One(): boolean {
    return this.type === TYPES.one2one;
  }

  get isGroup(): boolean {
    return this.type === TYPES.group;
  }

  get isSystem(): boolean {
    return this.type === TYPES.system;
  }

  get isRobot(): boolean {
    return this.type === TYPES.robot;
  }

  get isBot(): boolean {
    return this.type === TYPES.bot;
  }

  get isGroupOrSystem(): boolean {
    return this.isGroup || this.isSystem;
  }

  get isNotification(): boolean {
    return this.isRobot && this.gid === NOTIFICATION_CHAT_GID;
  }

  /** Somebody with themselves. */
  get isPrivate(): boolean {
    if (!this.isOne2One) return false;
    const [first, second, more] = this.gid.split("&");
    return first === second && more === undefined;
  }

  /** The server doesn't have it yet. */
  get isLocal(): boolean {
    return this.id === 0;
  }

  get isDeleted(): boolean {
    return this.$get("deleted");
  }

  set isDeleted(deleted: boolean) {
    this.$set("deleted", deleted);
  }

  get isDeletedOne2One(): boolean {
    return this.isOne2One && this.isDeleted;
  }

  get isNotInGroup(): boolean {
    return !this.isOne2One && this.isDeleted;
  }

  get isArchived(): boolean {
    return Boolean(this.archiveDate);
  }

  get isDismissed(): boolean {
    return Boolean(this.dismissDate);
  }

  get isMerged(): boolean {
    return Boolean(this.mergedDate);
  }

  get frozen(): boolean {
    return this.$get("freeze");
  }

  set frozen(frozen: boolean) {
    this.$set("freeze", frozen);
  }

  get hidden(): boolean {
    return this.hide;
  }

  set hidden(hidden: boolean) {
    this.hide = hidden;
  }

  get isMuteOrHidden(): boolean {
    return this.mute || this.hide;
  }

  // Plain fields

  get name(): string | undefined {
    return this.$get("name") ?? undefined;
  }

  /** The old spelling would find the chat by its old name. */
  set name(name: string | undefined) {
    if (name !== this.name) this.pinyin = undefined;
    this.$set("name", name);
  }

  get category(): string | undefined {
    return this.$get("category") ?? undefined;
  }

  set category(category: string | undefined) {
    this.$set("category", category);
  }

  get star(): boolean {
    return this.isSystem || this.$get("star");
  }

  set star(star: boolean) {
    this.$set("star", star);
  }

  get mute(): boolean {
    return this.$get("mute");
  }

  set mute(mute: boolean) {
    this.$set("mute", mute);
  }

  get hide(): boolean {
    return this.$get("hide");
  }

  set hide(hide: boolean) {
    this.$set("hide", hide);
  }

  get public(): boolean {
    return this.$get("public");
  }

  set public(isPublic: boolean) {
    this.$set("public", isPublic);
  }

  get adminInvite(): boolean {
    return this.$get("adminInvite");
  }

  set adminInvite(adminInvite: boolean) {
    this.$set("adminInvite", adminInvite);
  }

  get avatar(): ChatAvatar | string | null | undefined {
    return this.$get("avatar");
  }

  set avatar(avatar: ChatAvatar | string | null | undefined) {
    this.$set("avatar", avatar);
  }

  /** The account of who made it. */
  get createdBy(): string | undefined {
    return this.$get("createdBy") ?? undefined;
  }

  set createdBy(account: string | undefined) {
    this.$set("createdBy", account);
  }

  /** The account of the owner, once the chat was passed on. */
  get ownedBy(): string | undefined {
    return this.$get("ownedBy") ?? undefined;
  }

  set ownedBy(account: string | undefined) {
    this.$set("ownedBy", account);
  }

  get createdDate(): number | undefined {
    return this.$get("createdDate");
  }

  set createdDate(date: number | undefined) {
    this.$set("createdDate", date);
  }

  get archiveDate(): number | undefined {
    return this.$get("archiveDate");
  }

  set archiveDate(date: number | undefined) {
    this.$set("archiveDate", date);
  }

  get dismissDate(): number | undefined {
    return this.$get("dismissDate");
  }

  set dismissDate(date: number | undefined) {
    this.$set("dismissDate", date);
  }

  get mergedDate(): number | undefined {
    return this.$get("mergedDate");
  }

  set mergedDate(date: number | undefined) {
    this.$set("mergedDate", date);
  }

  get editedDate(): number {
    return this.$get("editedDate") ?? 0;
  }

  set editedDate(date: number) {
    this.$set("editedDate", date);
  }

  get lastActiveTime(): number {
    const stored = this.$get("lastActiveTime") || this.editedDate || this.createdDate || 0;
    return Math.max(stored, this.$get("lastMessageInfo")?.date ?? 0);
  }

  set lastActiveTime(time: number) {
    this.$set("lastActiveTime", time);
  }

  get lastAccessTime(): number {
    return this.$get("lastAccessTime") || this.lastActiveTime || 0;
  }

  set lastAccessTime(time: number) {
    this.$set("lastAccessTime", time);
  }

  /** In the chat with oneself, one's own id; 0 for all but one-to-one chats. */
  get theOtherMemberID(): number {
    return this.isOne2One ? this.$get("theOtherMemberID") : 0;
  }

  set theOtherMemberID(id: number) {
    this.$set("theOtherMemberID", id);
  }

  get mergedChats(): readonly string[] {
    return this.$get("mergedChats");
  }

  set mergedChats(gids: readonly string[] | string) {
    this.$set("mergedChats", gids);
  }

  get pinnedMessages(): readonly number[] {
    return this.$get("pinnedMessages");
  }

  set pinnedMessages(ids: readonly number[]) {
    this.$set("pinnedMessages", ids);
  }

  isPinnedMessage(id: number): boolean {
    return this.pinnedMessages.includes(id);
  }

  // People

  get members(): ReadonlySet<number> {
    return this.$get("members");
  }

  setMembers(ids: Iterable<number>): void {
    this.$set("members", ids);
  }

  /** Everybody is in the system chat. */
  isMember(id: number): boolean {
    return this.isSystem || this.members.has(id);
  }

  get admins(): ReadonlySet<number> {
    return this.$get("admins");
  }

  setAdmins(ids: number | Iterable<number>): void {
    this.$set("admins", ids);
  }

  isOwner({ account }: Person): boolean {
    const owner = this.ownedBy || this.createdBy;
    return Boolean(owner) && account === owner;
  }

  isAdmin(person: Person): boolean {
    if (this.isOne2One) return false;
    if (this.isSystem && person.isSuperAdmin) return true;
    return this.isOwner(person) || this.admins.has(person.id);
  }

  // Who may speak

  get committersType(): CommittersType {
    const committers = this.$get("committers");
    if (!this.isGroupOrSystem || !committers || committers === EVERYBODY) return "all";
    return committers === ADMINS ? "admins" : "whitelist";
  }

  get committers(): ReadonlySet<string> {
    const committers = this.$get("committers");
    return new Set(!committers || committers === ADMINS ? [] : committers.split(","));
  }

  setCommitters(committers: string | undefined): void {
    this.$set("committers", committers);
  }

  isCommitter(person: Person): boolean {
    const type = this.committersType;
    if (type === "admins") return this.isAdmin(person);
    return type === "all" || this.isInWhitelist(person.id);
  }

  get hasWhitelist(): boolean {
    return this.committersType === "whitelist";
  }

  get whitelist(): ReadonlySet<number> | null {
    return this.hasWhitelist ? new Set(toIds(this.$get("committers"))) : null;
  }

  set whitelist(ids: Iterable<number> | null) {
    this.setCommitters([...(ids ?? [])].join(","));
  }

  isInWhitelist(id: number, list: ReadonlySet<number> | null = this.whitelist): boolean {
    return list?.has(id) ?? false;
  }

  addToWhitelist(id: number): boolean {
    const { whitelist } = this;
    if (!whitelist || whitelist.has(id)) return false;
    this.whitelist = [...whitelist, id];
    return true;
  }

  removeFromWhitelist(id: number): boolean {
    const { whitelist } = this;
    if (!whitelist?.has(id)) return false;
    this.whitelist = [...whitelist].filter((other) => other !== id);
    return true;
  }

  // Rights

  private may(right: Right, person: Person, target?: Person): boolean {
    return isAllowed(right, this, person, target);
  }

  canRename(person: Person): boolean {
    return this.may("rename", person);
  }

  canInvite(person: Person): boolean {
    return this.may("invite", person);
  }

  canKickOff(person: Person, target?: Person): boolean {
    return this.may("kickOff", person, target);
  }

  canMakePublic(person: Person): boolean {
    return this.may("makePublic", person);
  }

  canSetCommitters(person: Person): boolean {
    return this.may("setCommitters", person);
  }

  canSetGroupSettings(person: Person): boolean {
    return this.may("setGroupSettings", person);
  }

  canSetAdmins(person: Person): boolean {
    return this.may("setAdmins", person);
  }

  canDismiss(person: Person): boolean {
    return this.may("dismiss", person);
  }

  canArchive(person: Person): boolean {
    return this.may("archive", person);
  }

  canMerge(person: Person): boolean {
    return this.may("merge", person);
  }

  get canJoin(): boolean {
    return !this.isDismissed && this.public && this.isGroup && !this.adminInvite;
  }

  canExit(): boolean {
    return this.isGroup;
  }

  get canHide(): boolean {
    return this.isGroup;
  }

  isReadonly(person: Person): boolean {
    const isClosed = this.isRobot || this.isArchived || this.isDeleted || this.isDismissed;
    return isClosed || !this.isCommitter(person);
  }

  /** A dismissed group can be looked at for some days. */
  isVisible(days = DEFAULT_VISIBLE_DAYS): boolean {
    return !this.isDismissed || Date.now() <= this.getFinalVisibleDate(days);
  }

  getFinalVisibleDate(days: number): number {
    return this.dismissDate ? this.dismissDate + days * TIME_DAY : 0;
  }

  // The newest message, and how far the user has read

  get lastMessageInfo(): PlainMessage | null {
    const info = this.$get("lastMessageInfo") ?? null;
    const identify = this.isBot ? getCurrentUser()?.identify : undefined;
    const notification = identify ? getLastLocalNotification(identify) : undefined;
    return notification && (!info || info.id < notification.id) ? notification : info;
  }

  set lastMessageInfo(info: PlainMessage | RawValues | null) {
    this.$set("lastMessageInfo", info);
  }

  get lastMessageIndex(): number {
    return this.lastMessageInfo?.index ?? 0;
  }

  get lastReadMessageIndex(): number {
    return this.$get("lastReadMessageIndex");
  }

  /** Moves the read mark forward, never beyond the newest message; says whether it moved. */
  setLastReadMessageIndex(index: number, force = false): boolean {
    const isAhead = index > this.lastReadMessageIndex && index <= this.lastMessageIndex;
    if (!force && !isAhead) return false;
    this.$set("lastReadMessageIndex", index);
    for (const passed of this.passedOver) if (passed <= index) this.passedOver.delete(passed);
    return true;
  }

  /** Counted, not listed: it costs the same for one unread message and for a hundred thousand. */
  get unreadMessagesCount(): number {
    if (!this.countsByIndex) return this.unreadShownIndexes.length;
    return this.lastMessageIndex - this.lastReadMessageIndex - this.passedOver.size;
  }

  get hasUnreadMessages(): boolean {
    return this.unreadMessagesCount > 0;
  }

  isUnreadMessage(index: number): boolean {
    if (!this.countsByIndex) return this.unreadShownIndexes.includes(index);
    const isBehindMark = index > this.lastReadMessageIndex && index <= this.lastMessageIndex;
    return isBehindMark && !this.passedOver.has(index);
  }

  /** The newest unread index; 0 when all is read. */
  get newestUnreadMessageIndex(): number {
    if (!this.countsByIndex) return this.unreadShownIndexes.at(-1) ?? 0;
    let index = this.lastMessageIndex;
    while (this.passedOver.has(index)) index--;
    return index > this.lastReadMessageIndex ? index : 0;
  }

  /** Made anew at each call and as long as there are unread messages: ask `isUnreadMessage` instead. */
  get unreadMessageIndexes(): Set<number> {
    if (!this.countsByIndex) return new Set(this.unreadShownIndexes);
    const indexes = new Set<number>();
    for (let index = this.lastReadMessageIndex + 1; index <= this.lastMessageIndex; index++) {
      if (!this.passedOver.has(index)) indexes.add(index);
    }
    return indexes;
  }

  /** Notifications in a bot chat have fractional indexes, which can't be counted. */
  private get countsByIndex(): boolean {
    const { lastMessageIndex: last, lastReadMessageIndex: read } = this;
    return last > read && Number.isInteger(last) && Number.isInteger(read);
  }

  private get unreadShownIndexes(): readonly number[] {
    const { lastReadMessageIndex } = this;
    return this.isBot ? this.shownIndexes.filter((index) => index > lastReadMessageIndex) : [];
  }

  /** Marks all as read; says whether there was anything. */
  muteUnreadMessages(): boolean {
    this.fileSavedNoticeCount = 0;
    return this.setLastReadMessageIndex(this.lastMessageIndex);
  }

  // Messages

  /** Ids of unsent messages, by their gids. */
  get localMessages(): Readonly<Record<string, number>> {
    return this.$get("localMessages") ?? {};
  }

  get localMessagesList(): number[] {
    return Object.values(this.localMessages).sort((a, b) => a - b);
  }

  /** The indexes that the chat's message list shows, rising. */
  get latestMessageIndexes(): readonly number[] {
    return this.shownIndexes;
  }

  /** Takes over messages that came, were written here or were loaded, and tells what that changed. */
  setLatestMessages(
    messages: readonly ChatMessage[],
    options: LatestMessagesOptions = {},
  ): LatestMessagesUpdate {
    const batch = readLatestMessages(this, messages, options);
    const { newest, readIndex, report } = batch;
    const updated: string[] = [];
    if (report.localMessagesChanged) {
      this.$set("localMessages", report.localMessages);
      updated.push("localMessages");
    }
    const lastIndexBefore = this.lastMessageIndex;
    if (newest) {
      this.lastMessageInfo = newest;
      updated.push("lastMessageInfo");
    }
    const lastReadChanged = this.setLastReadMessageIndex(readIndex);
    for (const index of batch.passedOver) {
      if (index > this.lastReadMessageIndex) this.passedOver.add(index);
    }
    const frozenCanceled = this.frozen && this.lastMessageIndex > lastIndexBefore;
    if (frozenCanceled) this.frozen = false;
    const latestMessagesUpdated = this.showIndexes(batch.indexes);
    if (report.bulletins.length > 0 && this.addBulletins(report.bulletins) > 0) {
      updated.push("bulletins");
    }
    return {
      ...report,
      updated: updated.length > 0 && updated,
      lastReadChanged,
      frozenCanceled,
      latestMessagesUpdated,
    };
  }

  /**
   * Adds indexes to those shown, but none from before the list: an old message that was edited or
   * looked up would drag along all that came after it.
   */
  private showIndexes(indexes: readonly number[]): boolean {
    const before = this.shownIndexes;
    const [first = 0] = before;
    const added = indexes.filter((index) => index >= first);
    this.shownIndexes = closeGaps(addIndexes(before, added), this.lastMessageIndex);
    return this.shownIndexes !== before;
  }

  /** Shows older messages too, once they were loaded; without a hole before those shown. */
  showOlder(indexes: readonly number[]): void {
    const [first = 0] = this.shownIndexes;
    if ((indexes.at(-1) ?? 0) < Math.floor(first) - 1) return;
    this.shownIndexes = addIndexes(indexes, this.shownIndexes);
  }

  checkLatestMessageIndexes(before = 20): void {
    this.shownIndexes = closeGaps(this.shownIndexes, this.lastMessageIndex, before);
  }

  shrinkMessageIndexList(max = 100): void {
    if (this.shownIndexes.length > max) this.shownIndexes = this.shownIndexes.slice(-max);
  }

  /** Takes over what only memory holds of the same chat: what is shown, read, typed and unsent. */
  carryOver(old: Chat): void {
    this.draft = old.draft;
    this.fileSavedNoticeCount = old.fileSavedNoticeCount;
    this.shownIndexes = old.shownIndexes;
    if (this.name === old.name) this.pinyin = old.pinyin;
    this.$set("localMessages", old.localMessages);
    for (const index of old.passedOver) {
      if (index > this.lastReadMessageIndex) this.passedOver.add(index);
    }
    const { lastMessageIndex } = this;
    if (lastMessageIndex > 0) this.showIndexes([lastMessageIndex]);
  }

  // Announcements

  get bulletins(): readonly Bulletin[] {
    return this.$get("bulletins");
  }

  /** The announcement in force with the highest id. */
  get lastBulletinInfo(): Bulletin | null {
    const { bulletins } = this;
    if (bulletins.length === 0) return null;
    const now = serverNow();
    const kept = bulletins.filter(({ expiration }) => expiration >= now);
    if (kept.length < bulletins.length) this.$set("bulletins", kept);
    return kept.reduce<Bulletin | null>(
      (best, bulletin) => (best && best.id > bulletin.id ? best : bulletin),
      null,
    );
  }

  /** How many were new or got another end. */
  addBulletins(added: Bulletin | readonly Bulletin[]): number {
    const now = serverNow();
    const bulletins = this.bulletins.filter(({ expiration }) => expiration > now);
    let changes = 0;
    for (const bulletin of [added].flat() as readonly Bulletin[]) {
      const place = bulletins.findIndex(({ id }) => id === bulletin.id);
      if (place < 0 ? bulletin.expiration < now : isSameEnd(bulletins[place], bulletin)) continue;
      bulletins.splice(place < 0 ? bulletins.length : place, 1, bulletin);
      changes++;
    }
    this.$set("bulletins", bulletins);
    return changes;
  }
}

const isSameEnd = (known: Bulletin | undefined, { expiration }: Bulletin): boolean =>
  known?.expiration === expiration;

/** Ends are set by the server's clock: this machine's may be slow. */
const serverNow = (): number => getCurrentUser()?.serverNowTime ?? Date.now();

/** For the developer console. */
Object.assign(globalThis, { $Chat: Chat });
