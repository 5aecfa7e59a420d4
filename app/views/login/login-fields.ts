/** What stands in the login form, and how one field changes others. */
import { AUTH_TOKEN_FLAG } from "@/core/profile/auth-key";
import { simplifyServerUrl } from "@/core/profile/server-address";
import { findHost, leadsTo } from "./login-address";
import type { LoginDefaults } from "./login-defaults";

export interface LoginFields {
  readonly serverUrl: string;
  readonly account: string;
  /** Typed, or a key with the mark of its kind. */
  readonly password: string;
  /** The key of a saved account that the password field holds, or holds back from another host. */
  readonly savedKey: SavedKey | null;
  readonly rememberMe: boolean;
  readonly autoLogin: boolean;
  readonly ldap: boolean;
}

interface SavedKey {
  readonly key: string;
  readonly host: string | null;
}

/** What a `User` made of a saved record tells. */
export interface SavedAccount {
  readonly serverUrl: string;
  readonly account: string;
  readonly authKey: string;
  readonly rememberMe: boolean;
  readonly autoLogin: boolean;
  readonly ldap: boolean;
}

const holdKey = (key: string, server: string): Pick<LoginFields, "password" | "savedKey"> => ({
  password: key,
  savedKey: key === "" ? null : { key, host: findHost(server) },
});

/** The directory wants the password itself, so none is kept. */
const forgetDirectoryLogin = (fields: LoginFields): LoginFields =>
  fields.ldap ? { ...fields, rememberMe: false, autoLogin: false } : fields;

/** A key goes to the host that it was saved for and to no other, at whatever port. */
function keepKeyAtHome(fields: LoginFields): LoginFields {
  const { savedKey, serverUrl } = fields;
  if (!savedKey) return fields;
  const isAtHome = findHost(serverUrl) === savedKey.host;
  return { ...fields, password: isAtHome ? savedKey.key : "" };
}

/** The form as it was left when this account logged in. */
export function fillIn(saved: SavedAccount): LoginFields {
  const { serverUrl, account, authKey, rememberMe, autoLogin, ldap } = saved;
  return forgetDirectoryLogin({
    serverUrl: simplifyServerUrl(serverUrl),
    account,
    ...holdKey(rememberMe ? authKey : "", serverUrl),
    rememberMe,
    autoLogin,
    ldap,
  });
}

export function createStartFields(
  defaults: LoginDefaults,
  lastSaved: SavedAccount | null,
): LoginFields {
  const { server, account, authKey, hasPassword, lockServer } = defaults;
  const serverUrl = simplifyServerUrl(server);
  if (!lastSaved || (account && account !== lastSaved.account)) {
    const { rememberMe, autoLogin, ldap } = defaults;
    const given = { serverUrl, account, password: authKey, savedKey: null };
    return forgetDirectoryLogin({ ...given, rememberMe, autoLogin, ldap });
  }
  const filled = fillIn(lastSaved);
  return keepKeyAtHome({
    ...filled,
    ...(lockServer && { serverUrl }),
    ...(hasPassword && { password: authKey, savedKey: null }),
  });
}

export const changeServer = (fields: LoginFields, serverUrl: string): LoginFields =>
  keepKeyAtHome({ ...fields, serverUrl });

export const changePassword = (fields: LoginFields, password: string): LoginFields => ({
  ...fields,
  password,
  savedKey: null,
});

/** The account as the server gets it. A blank around it would make it another one on this machine. */
export const readAccount = ({ account }: Pick<LoginFields, "account">): string => account.trim();

/** Brings along the saved key of the new account, unless a password stands there. */
export function changeAccount(
  fields: LoginFields,
  account: string,
  savedAccounts: readonly SavedAccount[],
): LoginFields {
  const changed = { ...fields, account };
  if (fields.password !== "" && !fields.password.startsWith(AUTH_TOKEN_FLAG)) return changed;
  const { serverUrl } = fields;
  const saved = savedAccounts.find(
    (one) => one.account === readAccount(changed) && leadsTo(serverUrl, one.serverUrl),
  );
  // The directory takes no saved key.
  if (saved && saved.ldap !== fields.ldap) return { ...fillIn(saved), account, serverUrl };
  return { ...changed, ...holdKey(saved?.authKey ?? "", serverUrl) };
}

export type LoginSwitch = "rememberMe" | "autoLogin" | "ldap";

const SWITCHES: Readonly<Record<LoginSwitch, Record<"on" | "off", Partial<LoginFields>>>> = {
  rememberMe: {
    on: { rememberMe: true, ldap: false },
    off: { rememberMe: false, autoLogin: false },
  },
  autoLogin: {
    on: { rememberMe: true, autoLogin: true, ldap: false },
    off: { autoLogin: false },
  },
  ldap: {
    on: { rememberMe: false, autoLogin: false, ldap: true, password: "", savedKey: null },
    off: { ldap: false },
  },
};

export const turnSwitch = (fields: LoginFields, name: LoginSwitch, isOn: boolean): LoginFields => ({
  ...fields,
  ...SWITCHES[name][isOn ? "on" : "off"],
});

export const isComplete = (fields: LoginFields): boolean =>
  Boolean(fields.serverUrl.trim() && readAccount(fields) && fields.password);

export interface Opening {
  readonly isFirstWindow: boolean;
  /** The user reloaded the window and wants to be back. */
  readonly isReloaded: boolean;
  readonly isMeasuring: boolean;
}

/** Whether the first form of a page logs in as soon as it stands. */
export const logsInByItself = (fields: LoginFields, opening: Opening): boolean =>
  opening.isFirstWindow &&
  !opening.isMeasuring &&
  isComplete(fields) &&
  (fields.autoLogin || opening.isReloaded);
