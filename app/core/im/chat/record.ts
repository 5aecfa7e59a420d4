/** The fields and the type of a chat. */
import { Entity } from "@/core/db/entity";
import type { Schema } from "@/core/db/schema";
import { TIME_DAY } from "@/utils/date-helper";
import { type ChatAvatar, type ChatFields, chatSchema, toIds } from "./chat-schema";

export const TYPES = {
  /** Two members, or the user alone. */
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

export const NOTIFICATION_CHAT_GID = "notification";

/** Ids are sorted as texts: 9 and 10 become "10&9". */
export const createOne2OneChatGid = (a: number | string, b: number | string): string =>
  [String(a), String(b)].sort().join("&");

export const getTavobotGid = (userID: number | string): string => `${userID}&tavobot`;

const DEFAULT_VISIBLE_DAYS = 90;

export class ChatRecord extends Entity {
  declare readonly fields: ChatFields;

  /** Unsent text of the send box. */
  draft: unknown;
  /** When the user last changed the draft. */
  draftTime = 0;
  /** Rating of the chat in the latest search. */
  score = 0;
  /** Spelling of the name for searches. Computed by the first search. */
  pinyin: string | undefined;
  /** The chat has no name of its own, so its name depends on the interface language. */
  hasDefaultName = false;
  /** Number of files of the chat that were saved since it was last read. */
  fileSavedNoticeCount = 0;
  /**
   * Index of the newest message when the user scrolled up. Null while the newest messages are
   * visible.
   */
  seenMessageIndex: number | null = null;
  /** Must be replaced by the record in the server's chat list. */
  expired = false;

  override get schema(): Schema {
    return chatSchema;
  }

  /** The gid of a one-to-one chat is derived from its members, or the members from the gid. */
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

  /** The user's chat with themselves. */
  get isPrivate(): boolean {
    if (!this.isOne2One) return false;
    const [first, second, more] = this.gid.split("&");
    return first === second && more === undefined;
  }

  /** The chat doesn't exist on the server yet. */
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

  get name(): string | undefined {
    return this.$get("name") ?? undefined;
  }

  /** Also deletes the old spelling, so that the search doesn't find the old name. */
  set name(name: string | undefined) {
    if (name !== this.name) this.pinyin = undefined;
    this.hasDefaultName = false;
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

  /** Account of the creator. */
  get createdBy(): string | undefined {
    return this.$get("createdBy") ?? undefined;
  }

  set createdBy(account: string | undefined) {
    this.$set("createdBy", account);
  }

  /** Account of the owner. Only set if the chat was transferred. */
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

  /** The user's own id in the chat with themselves. 0 if it isn't a one-to-one chat. */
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

  get members(): ReadonlySet<number> {
    return this.$get("members");
  }

  setMembers(ids: Iterable<number>): void {
    this.$set("members", ids);
  }

  /** All members of the company belong to the system chat. */
  isMember(id: number): boolean {
    return this.isSystem || this.members.has(id);
  }

  get admins(): ReadonlySet<number> {
    return this.$get("admins");
  }

  setAdmins(ids: number | Iterable<number>): void {
    this.$set("admins", ids);
  }

  /** Dismissed groups remain visible for some days. */
  isVisible(days = DEFAULT_VISIBLE_DAYS): boolean {
    return !this.isDismissed || Date.now() <= this.getFinalVisibleDate(days);
  }

  getFinalVisibleDate(days: number): number {
    return this.dismissDate ? this.dismissDate + days * TIME_DAY : 0;
  }
}
