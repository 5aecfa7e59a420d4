/** The user of a page: an account with its settings, status and saved data. */
import type { RawValues } from "@/core/db/entity";
import { events } from "@/core/events";
import { isSameDay, isToday } from "@/utils/date-helper";
import { DelayAction } from "@/utils/delay-action";
import { isRecord } from "@/utils/is-record";
import {
  createProxyHandler,
  createProxyPropertiesMap,
  type ProxyPropertiesMap,
} from "@/utils/proxy-helper";
import type { StatusView } from "@/utils/status-keeper";
import { type Member, type MemberStatusName, memberProperties, memberStatus } from "./member";
import { ServerAccount } from "./server-account";
import { createIdentify, simplifyServerUrl } from "./server-address";
import { type SettingValues, UserConfig } from "./user-config";
import { getLatestTime, getUserFromStore, saveUserToStore } from "./user-store";

export { AUTH_PASSWORD_FLAG, AUTH_TOKEN_FLAG, parseAuthKey } from "./auth-key";

export type { ApiScheme, ClientUpdate, ConferenceSettings, SessionCookie } from "./server-account";

export const USER_EVENT = {
  config_change: "user.config.change",
  status_change: "user.status.change",
  config_request_upload: "user.config.requestUpload",
} as const;

export type MemberStatusView = StatusView<MemberStatusName, typeof memberStatus.helpers>;

declare module "@/core/events" {
  interface EventMap {
    "user.config.change": [changes: SettingValues, settings: UserConfig, user: User];
    "user.status.change": [status: MemberStatusView, oldStatus: MemberStatusView, user: User];
    /** Emitted once until saving works again. */
    "user.save.fail": [user: User];
    "user.config.requestUpload": [changes: SettingValues, settings: UserConfig, user: User];
  }
}

/** Properties that extensions can read. They must not include login keys. */
const userProperties = createProxyPropertiesMap<User>(
  [
    "lastLoginTime",
    "server",
    "serverVersion",
    "uploadFileSize",
    "signed",
    "backendType",
    "serverNowTime",
  ],
  memberProperties,
);

/** Fields that are only valid during one login. */
const NEVER_STORED = ["token", "cipherIV", "sessionID", "status", "password", "velmorUrl"];

const PROMOTION_DELAY = 1000;
const SAVE_DELAY = 100;

export class User extends ServerAccount {
  static override readonly NAME = "USER";
  static override readonly PROXY_PROPERTIES: ProxyPropertiesMap<never> = userProperties;
  static override readonly PROXY_HANDLER: ProxyHandler<User> = createProxyHandler(userProperties);
  static readonly EVENT = USER_EVENT;
  static readonly createIdentify = createIdentify;
  static readonly simplifyServerUrl = simplifyServerUrl;

  /** Reason why the server has refused the current login. */
  loginError: Error | undefined;
  isFirstSignedToday = false;
  /** Time at which the session cookies were set, in milliseconds. */
  sidCookieUpdate: number | undefined;

  /** Another account has logged in on this page since. */
  isReplaced = false;

  private hasEvents = false;
  private loginRuns = false;
  private restoredFrom = "";
  private settings: UserConfig | undefined;
  private promotion: ReturnType<typeof setTimeout> | undefined;
  private isUnsaved = false;
  private readonly saveTask = new DelayAction(() => this.saveNow(), SAVE_DELAY);

  constructor(values?: RawValues | null) {
    super(values, User.NAME);
    this.statusKeeper.onChange = (_, oldValue) => this.handleStatusChange(oldValue);
  }

  static create(values: User | RawValues): User {
    return values instanceof User ? values : new User(values);
  }

  override get proxyHandler(): ProxyHandler<User> {
    return User.PROXY_HANDLER;
  }

  /** Called when this becomes the current user. Changes are only reported from then on. */
  enableEvents(): void {
    this.hasEvents = true;
    this.isReplaced = false;
  }

  destroy(): void {
    this.hasEvents = false;
    this.isReplaced = true;
  }

  /** Saves the account on this computer after a short delay. */
  save(): void {
    this.saveTask.do();
  }

  /** Saves immediately, for pages that are about to close. */
  saveNow(): void {
    try {
      saveUserToStore(this);
      this.isUnsaved = false;
    } catch (error) {
      console.error("The account could not be saved on this computer.", error);
      if (!this.isUnsaved) events.emit("user.save.fail", this);
      this.isUnsaved = true;
    }
  }

  override plain(): Record<string, unknown> {
    const record = { ...this.memberForm, ...this.$ };
    for (const name of NEVER_STORED) Reflect.deleteProperty(record, name);
    const { authKey, server } = this;
    return { ...record, authKey, server: server?.shortHref, config: this.config.plain() };
  }

  /**
   * Loads saved data for the fields that are still missing. Called again during a login, because
   * the server's address or the spelling of the account can change.
   */
  restoreSaved(): void {
    const { savedAs } = this;
    if (!savedAs || savedAs === this.restoredFrom) return;
    this.restoredFrom = savedAs;
    const { identify: _, status: __, ...saved } = { ...getUserFromStore(savedAs) };
    const hadSettings = isRecord(this.$.config);
    for (const [name, value] of Object.entries(saved)) {
      if (this.$[name] === undefined || name === "gid") this.$set(name, value);
    }
    if (!hadSettings) this.settings?.restore(saved.config);
  }

  /** Applies the account data that the server sends. */
  updateFromServer({ signed, status, ...fields }: RawValues): void {
    this.$set(fields);
    this.restoreSaved();
    if (signed !== undefined) this.signed = signed;
    if (typeof status === "string" || typeof status === "number") {
      if (status !== "") this.status = status;
    }
  }

  /** Applies the data of a member if it is the same person. */
  updateFromMember(member: Member): void {
    if (member.account !== this.account) return;
    this.$set({ realname: member.$get("realname"), avatar: member.avatar });
    this.status = member.status;
  }

  get config(): UserConfig {
    if (!this.settings) {
      const settings = new UserConfig(this.$.config);
      settings.onChange = (changes) => {
        this.save();
        if (this.hasEvents) events.emit("user.config.change", changes, settings, this);
      };
      settings.onRequestUpload = (changes) => {
        if (!this.hasEvents || !this.isOnline) return;
        events.emit("user.config.requestUpload", changes, settings, this);
      };
      this.settings = settings;
    }
    return this.settings;
  }

  markDisconnect(): void {
    this.status = "disconnect";
  }

  markUnverified(): void {
    this.status = "unverified";
  }

  get isLogging(): boolean {
    return this.loginRuns;
  }

  beginLogin(): void {
    if (this.isOnline) this.markUnverified();
    this.loginRuns = true;
  }

  endLogin(success: boolean, dropToken = false): void {
    this.loginRuns = false;
    if (success) {
      if (this.isOffline) this.status = "logged";
      return;
    }
    if (dropToken || !this.isStatus("disconnect")) this.markUnverified();
    if (dropToken) this.clearAuthToken();
  }

  private handleStatusChange(oldValue: number): void {
    clearTimeout(this.promotion);
    // Most servers send the status in the reply to the login, so the status is never "logged".
    if (this.isOnline && oldValue < memberStatus.$.logged) {
      this.$set("lastLoginTime", getLatestTime(this.savedAs));
    }
    if (this.isStatus("logged")) {
      this.promotion = setTimeout(() => {
        if (this.isStatus("logged")) this.status = "online";
      }, PROMOTION_DELAY);
    }
    if (!this.hasEvents) return;
    const oldStatus = memberStatus.create(oldValue);
    events.emit("user.status.change", this.statusKeeper.proxy, oldStatus.proxy, this);
  }

  get lastLoginTime(): number | undefined {
    return this.$get("lastLoginTime");
  }

  /** Time of the latest daily check-in, as sent by the server. */
  get signed(): number | undefined {
    return this.$get("signed");
  }

  set signed(time: unknown) {
    const before = this.signed;
    this.$set("signed", time);
    const { signed } = this;
    this.isFirstSignedToday =
      signed !== undefined && isToday(signed) && !(before && isSameDay(before, signed));
  }
}
