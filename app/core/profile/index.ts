/** The current user of the page, and the events of the account. */
import { type EventArgs, type EventSubscriptionId, events } from "@/core/events";
import { lang } from "@/core/lang";
import type { CodedError } from "@/utils/coded-error";
import { registerExtensionAPI } from "@/utils/extension-runtime";
import { User } from "./user";
import type { SettingValues, UserConfig } from "./user-config";
import type { DefaultUserConfig, SettingKey } from "./user-default-config";
import { getLastUserFromStore } from "./user-store";

export type AutoLoginResult = "success" | "fail" | "skip";

export const EVENT = {
  swap: "profile.user.swap",
  login: "server.user.login",
  logout: "server.user.logout",
  loginOnOhterDevice: "server.user.loginOnOhterDevice",
  reconnect: "server.user.reconnect",
  autoLogin: "profile.user.autoLogin",
} as const;

/** Arguments of the events. */
export interface UserEvents {
  swap: [user: User, identifyChanged: boolean];
  login: [user: User, error: CodedError | null, isReconnect: boolean];
  logout: [user: User, code: number | undefined, reason: string | undefined, unexpected: boolean];
  loginOnOhterDevice: [device: string];
  reconnect: [user: User];
  autoLogin: [result: AutoLoginResult];
}

declare module "@/core/events" {
  interface EventMap {
    "profile.user.swap": UserEvents["swap"];
    "server.user.login": UserEvents["login"];
    "server.user.logout": UserEvents["logout"];
    "server.user.loginOnOhterDevice": UserEvents["loginOnOhterDevice"];
    "server.user.reconnect": UserEvents["reconnect"];
    "profile.user.autoLogin": UserEvents["autoLogin"];
  }
}

/** Login data from the login form or from the configuration of the installation. */
export interface LoginInfo {
  readonly server: string;
  readonly account: string;
  readonly authKey?: string;
  readonly rememberMe?: boolean;
  readonly autoLogin?: boolean;
  readonly ldap?: boolean;
}

let current: User | null = null;

/** Creates the user for a login from the given data and the saved data of the account. */
export function createUser(info: User | LoginInfo): User {
  if (info instanceof User) return info;
  const { authKey, server, ...others } = info;
  const user = new User(others);
  user.setServer(server);
  if (!user.savedAs) throw new Error("Cannot log in without a server address.");
  user.restoreSaved();
  if (authKey) user.authKey = authKey;
  return user;
}

export function setCurrentUser(user: User): User {
  if (!(user instanceof User)) {
    throw new Error("Cannot set user for profile, because the user param is not User instance.");
  }
  const previous = current;
  previous?.destroy();
  current = user;
  user.enableEvents();
  const { identify } = user;
  console.collapse("Profile.setUser", "tealBg", identify, "tealPale");
  console.groupEnd();
  events.emit("profile.user.swap", user, previous?.identify !== identify);
  return user;
}

export const getCurrentUser = (): User | null => current;

export const getCurrentUserID = (): number | undefined => current?.id;

export const getCurrentUserAccount = (): string | undefined => current?.account;

export const getUserStatus = (): number | undefined => current?.status;

export const isCurrentUser = (id: number): boolean => current !== null && current.id === id;

export const isUserVerified = (): boolean => current?.isVerified ?? false;

export const isUserOnline = (): boolean | undefined => current?.isOnline;

export const getAllUserConfig = (): UserConfig | undefined => current?.config;

/** Throws an error if there is no current user. */
export function getUserConfig<Key extends keyof DefaultUserConfig>(
  key: Key,
): DefaultUserConfig[Key];
export function getUserConfig<Value>(key: string, fallback: Value): Value;
export function getUserConfig(key: SettingKey, fallback?: unknown): unknown;
export function getUserConfig(key: string, fallback?: unknown): unknown {
  if (!current) throw new Error("Cannot read user settings without a login.");
  return current.config.get(key, fallback);
}

export const getLastSavedUser = getLastUserFromStore;

type Listener<Kind extends keyof UserEvents> = (...args: UserEvents[Kind]) => unknown;

export const onSwapUser = (listener: Listener<"swap">): EventSubscriptionId =>
  events.on(EVENT.swap, listener);

export const onUserLogin = (listener: Listener<"login">): EventSubscriptionId =>
  events.on(EVENT.login, listener);

export const onUserLogout = (listener: Listener<"logout">): EventSubscriptionId =>
  events.on(EVENT.logout, listener);

export const onUserReconnect = (listener: Listener<"reconnect">): EventSubscriptionId =>
  events.on(EVENT.reconnect, listener);

export const onUserLoginOnOtherDevice = (
  listener: Listener<"loginOnOhterDevice">,
): EventSubscriptionId => events.on(EVENT.loginOnOhterDevice, listener);

export const onUserAutoLogin = (listener: Listener<"autoLogin">): EventSubscriptionId =>
  events.on(EVENT.autoLogin, listener);

export const onUserStatusChange = (
  listener: (...args: EventArgs<"user.status.change">) => unknown,
): EventSubscriptionId => events.on("user.status.change", listener);

export const onUserConfigChange = (
  listener: (changes: SettingValues, settings: UserConfig, user: User) => unknown,
): EventSubscriptionId => events.on("user.config.change", listener);

export const onUserConfigRequestUpload = (
  listener: (changes: SettingValues, settings: UserConfig, user: User) => unknown,
): EventSubscriptionId => events.on("user.config.requestUpload", listener);

export function emitUserLoginEvent<Kind extends keyof UserEvents>(
  kind: Kind,
  ...payload: UserEvents[Kind]
): void {
  (events.emit as (name: string, ...args: unknown[]) => void).call(events, EVENT[kind], ...payload);
}

export const emitUserLoginOnOtherDeviceEvent = (device: string): void =>
  emitUserLoginEvent("loginOnOhterDevice", device);

export const emitUserAutoLoginEvent = (result: AutoLoginResult): void =>
  emitUserLoginEvent("autoLogin", result);

/** Returns the name with the status: "Mia [Online]". */
export const describeUser = ({ displayName, statusName = "unverified" }: User): string =>
  `${displayName} [${lang.string(`member.status.${statusName}`)}]`;

const profile = {
  EVENT,
  createUser,
  setUser: setCurrentUser,
  onSwapUser,
  onUserStatusChange,
  onUserConfigChange,
  onUserConfigRequestUpload,
  getLastSavedUser,
  isCurrentUser,
  get user() {
    return current;
  },
  get userId() {
    return getCurrentUserID();
  },
  get isUserOnline() {
    return isUserOnline();
  },
  get isUserVerified() {
    return isUserVerified();
  },
  get userStatus() {
    return getUserStatus();
  },
  get userConfig() {
    return getAllUserConfig();
  },
  get userAccount() {
    return getCurrentUserAccount();
  },
  get summaryText() {
    return current ? describeUser(current) : "";
  },
};

/** For the developer console. */
Object.assign(globalThis, { $profile: profile });

registerExtensionAPI({
  name: "user.getCurrentUser",
  type: "func",
  level: 1,
  func: () => current?.proxy ?? null,
});

export default profile;
