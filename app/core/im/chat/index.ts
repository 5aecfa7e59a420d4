/** A conversation of the logged-in user, with its roles and permissions. */
import type { RawValues } from "@/core/db/entity";
import type { Schema } from "@/core/db/schema";
import {
  createProxyHandler,
  createProxyPropertiesMap,
  type ProxyPropertiesMap,
} from "@/utils/proxy-helper";
import { chatSchema, toIds } from "./chat-schema";
import { isAllowed, type Person, type Right } from "./permissions";
import { ReadableChat } from "./reading";
import { TYPES } from "./record";

export { type ChatAvatar, toIds } from "./chat-schema";
export type { LatestMessagesOptions, LatestMessagesUpdate } from "./latest-messages";
export {
  type ChatType,
  createOne2OneChatGid,
  getTavobotGid,
  NOTIFICATION_CHAT_GID,
  TYPES,
} from "./record";

export const COMMITTERS_TYPES = {
  admins: "admins",
  whitelist: "whitelist",
  all: "all",
} as const;
export type CommittersType = keyof typeof COMMITTERS_TYPES;

const EVERYBODY = "$ALL";
const ADMINS = "$ADMINS";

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

export class Chat extends ReadableChat {
  static override readonly NAME: string = "Chat";
  static override readonly SCHEMA: Schema = chatSchema;
  static readonly TYPES = TYPES;
  static readonly COMMITTERS_TYPES = COMMITTERS_TYPES;
  static override readonly PROXY_PROPERTIES: ProxyPropertiesMap<never> = chatProperties;
  static override readonly PROXY_HANDLER: ProxyHandler<Chat> = createProxyHandler(chatProperties);

  constructor(values?: RawValues | null) {
    super(values, Chat.NAME);
  }

  override get proxyHandler(): ProxyHandler<Chat> {
    return Chat.PROXY_HANDLER;
  }

  /** The fields that are saved in the database. The server's chat list contains the others. */
  override plain(): Record<string, unknown> {
    const { id, gid, type, name, createdDate, createdBy, ownedBy, editedDate } = this;
    const { lastActiveTime, dismissDate, star, mute, archiveDate } = this;
    const { admins, members, pinnedMessages, category, lastReadMessageIndex } = this;
    const { theOtherMemberID, bulletins, localMessages, adminInvite } = this;
    const { committers, freeze, deleted, lastMessageInfo, lastAccessTime } = this.$;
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

  /** Account of the chat's owner. */
  get owner(): string | undefined {
    return this.ownedBy || this.createdBy;
  }

  isOwner({ account }: Person): boolean {
    const { owner } = this;
    return Boolean(owner) && account === owner;
  }

  isAdmin(person: Person): boolean {
    if (this.isOne2One) return false;
    if (this.isSystem && person.isSuperAdmin) return true;
    return this.isOwner(person) || this.admins.has(person.id);
  }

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
}

/** For the developer console. */
Object.assign(globalThis, { $Chat: Chat });
