/** A member of the company. */
import { registerRecordSchema } from "@/core/db/database";
import { Entity, entityProperties, type RawValues } from "@/core/db/entity";
import { Schema, toName, type ValuesOf } from "@/core/db/schema";
import { lang } from "@/core/lang";
import { isRecord } from "@/utils/is-record";
import pinyin from "@/utils/pinyin";
import {
  createProxyHandler,
  createProxyPropertiesMap,
  createView,
  type ProxyPropertiesMap,
} from "@/utils/proxy-helper";
import { type MatchRule, matchScore } from "@/utils/search-score";
import {
  type MemberStatus,
  type MemberStatusKeeper,
  type MemberStatusName,
  memberStatus,
  ONLINE_FROM,
} from "./member-status";

export * from "./member-status";

export const memberSchema = new Schema({
  id: { type: "int", primaryKey: true },
  account: { type: "string", unique: true },
  email: { type: "string", indexed: true, setter: toName },
  phone: { type: "string", indexed: true, setter: toName },
  mobile: { type: "string", indexed: true, setter: toName },
  realname: { type: "string", indexed: true, setter: toName },
  realnames: { type: "json" },
  site: { type: "string", setter: toName },
  avatar: { type: "string" },
  role: { type: "string" },
  gender: { type: "string" },
  dept: { type: "int", indexed: true },
  admin: { type: "string", indexed: true },
  deleted: { type: "boolean" },
  weixin: { type: "string", setter: toName },
  qq: { type: "string", setter: toName },
  address: { type: "string", setter: toName },
});
registerRecordSchema("Member", memberSchema);

export const memberProperties = createProxyPropertiesMap<Member>(
  [
    { name: "gid", deleted: true },
    "account",
    "email",
    "phone",
    "mobile",
    "realname",
    "site",
    "avatar",
    "role",
    "gender",
    "dept",
    "admin",
    { name: "deleted", get: (member) => member.isDeleted },
    "displayName",
    "namePinyin",
    "weixin",
    "qq",
    "address",
  ],
  entityProperties,
);

const MATCH_RULES: readonly MatchRule[] = [
  { name: "namePinyin", equal: 100, include: 50 },
  { name: "displayName", equal: 100, include: 50 },
  { name: "account", equal: 100, include: 50 },
  { name: "email", equal: 70, include: 30 },
  { name: "phone", equal: 70, include: 30 },
  { name: "site", equal: 50, include: 25 },
];

/** Short language names that some servers use. */
const LANGUAGE_ALIASES = [
  ["cn", "zh-cn"],
  ["tw", "zh-tw"],
] as const;

export class Member extends Entity {
  static override readonly NAME: string = "Member";
  static override readonly SCHEMA: Schema = memberSchema;
  static readonly STATUS = memberStatus;
  static override readonly PROXY_PROPERTIES: ProxyPropertiesMap<never> = memberProperties;
  static override readonly PROXY_HANDLER: ProxyHandler<Member> =
    createProxyHandler(memberProperties);

  declare readonly fields: ValuesOf<typeof memberSchema> & Entity["fields"];

  /** Gid of the one-to-one chat with the current user. */
  cgid: string | undefined;
  /** The member must be fetched from the server again. */
  expired = false;
  /** Time of the last access in milliseconds. */
  lastAccessTime = 0;

  protected readonly statusKeeper: MemberStatusKeeper;
  private beforeConference: MemberStatusKeeper | undefined;
  private beforeDisconnect: MemberStatusKeeper | undefined;
  private memberView: object | undefined;
  private spelling = "";

  constructor(values?: RawValues | null, entityType: string = Member.NAME) {
    super(values, entityType);
    const { status } = this.$;
    this.statusKeeper = memberStatus.create(status as MemberStatus | undefined);
  }

  override get schema(): Schema {
    return Member.SCHEMA;
  }

  override get proxyHandler(): ProxyHandler<Member> {
    return Member.PROXY_HANDLER;
  }

  override plain(): Record<string, unknown> {
    return this.memberForm;
  }

  /**
   * Fields that are saved in the database, also for the logged-in user. Excludes the status and
   * private contact details.
   */
  get memberForm(): Record<string, unknown> {
    this.ensureGid();
    const { id, gid, account, email, phone, mobile, realnames, avatar, role, gender, dept } = this;
    const { site, isDeleted: deleted, admin } = this;
    // Not `this.realname`, which depends on the current language.
    const realname = this.$get("realname") ?? "";
    return {
      ...{ id, gid, account, email, phone, mobile, realnames, avatar, role, gender, dept },
      ...{ site, realname, deleted, admin },
    };
  }

  /** The member as extensions see it. Excludes the additional fields of the logged-in user. */
  get memberProxy(): object {
    this.memberView ??= createView(this, Member.PROXY_HANDLER);
    return this.memberView;
  }

  toPlain(): Readonly<Record<string, unknown>> {
    const { id, displayName, avatar } = this;
    return { id, displayName, avatar };
  }

  get account(): string {
    return this.$get("account") ?? "";
  }

  get email(): string | undefined {
    return this.$get("email") ?? undefined;
  }

  get phone(): string | undefined {
    return this.$get("phone") ?? undefined;
  }

  get mobile(): string | undefined {
    return this.$get("mobile") ?? undefined;
  }

  get site(): string | undefined {
    return this.$get("site") ?? undefined;
  }

  get avatar(): string | undefined {
    return this.$get("avatar") ?? undefined;
  }

  get role(): string | undefined {
    return this.$get("role") ?? undefined;
  }

  get gender(): string | undefined {
    return this.$get("gender") ?? undefined;
  }

  get dept(): number {
    return this.$get("dept", 0);
  }

  get admin(): string | undefined {
    return this.$get("admin") ?? undefined;
  }

  get weixin(): string | undefined {
    return this.$get("weixin") ?? undefined;
  }

  get qq(): string | undefined {
    return this.$get("qq") ?? undefined;
  }

  get address(): string | undefined {
    return this.$get("address") ?? undefined;
  }

  /** Names by language. */
  get realnames(): Readonly<Record<string, unknown>> | undefined {
    const names: unknown = this.$get("realnames");
    if (!isRecord(names)) return undefined;
    for (const [short, name] of LANGUAGE_ALIASES) {
      if (names[short] && !names[name]) names[name] = names[short];
    }
    return names;
  }

  /** The name in the current language. */
  get realname(): string {
    const name = this.realnames?.[lang.name ?? ""];
    return typeof name === "string" && name !== "" ? name : (this.$get("realname") ?? "");
  }

  set realname(name: string) {
    this.$set("realname", name);
  }

  get displayName(): string {
    return this.$get("realname") || this.account;
  }

  get mentionText(): string {
    const name = this.realname || this.account;
    return name ? `@${name}` : `@#${this.id}`;
  }

  /** For searching. Empty for Chinese names until the dictionary is loaded. */
  get namePinyin(): string {
    this.spelling ||= pinyin(this.displayName);
    return this.spelling;
  }

  get status(): number {
    return this.statusKeeper.value;
  }

  /** Also accepts the name of a status. Unknown values are ignored. */
  set status(status: MemberStatus | (string & {})) {
    this.statusKeeper.change(status as MemberStatus);
  }

  get statusName(): MemberStatusName | undefined {
    return this.statusKeeper.name;
  }

  isStatus(status: MemberStatus): boolean {
    return this.statusKeeper.is(status);
  }

  get isOnline(): boolean {
    return this.status >= ONLINE_FROM;
  }

  get isOffline(): boolean {
    return !this.isOnline;
  }

  get isBusy(): boolean {
    return this.isStatus("busy");
  }

  get isAway(): boolean {
    return this.isStatus("away");
  }

  get isInMeeting(): boolean {
    return this.isStatus("meeting");
  }

  /** Saves the status that is restored after a meeting. An empty value deletes it. */
  setStatusBeforeJoinconference(status?: MemberStatus | "" | null): void {
    this.beforeConference = status ? memberStatus.create(status) : undefined;
  }

  get statusBeforeJoinconference(): MemberStatusKeeper | undefined {
    return this.beforeConference;
  }

  setLastStatusBeforeDisconnect(status: MemberStatus): void {
    this.beforeDisconnect = memberStatus.create(status);
  }

  /**
   * Status that is sent again after a reconnection. This can also be "meeting", because the meeting
   * window stays open.
   */
  get lastStatusBeforeDisconnect(): MemberStatusKeeper | undefined {
    return this.beforeDisconnect;
  }

  isMember(account: string): boolean {
    return this.account === account;
  }

  get isSuperAdmin(): boolean {
    return this.admin === "super";
  }

  /** Also true if the server doesn't send the member's rights. */
  get isAdmin(): boolean {
    return this.admin !== "no";
  }

  get isDeleted(): boolean {
    return this.$get("deleted");
  }

  /** Rates how well the member matches the search words, which must be in lower case. */
  getMatchScore(keys: readonly string[]): number {
    return matchScore(MATCH_RULES, this, keys);
  }
}
