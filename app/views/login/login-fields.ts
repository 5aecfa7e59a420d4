/** Values of the login form, and how changing one field affects others. */
import { AUTH_TOKEN_FLAG } from "@/core/profile/auth-key";
import { simplifyServerUrl } from "@/core/profile/server-address";
import { findHost, leadsTo } from "./login-address";
import type { LoginDefaults } from "./login-defaults";

export interface LoginFields {
  readonly serverUrl: string;
  readonly account: string;
  /** Typed password, or a saved key with the prefix of its type. */
  readonly password: string;
  /** Saved key of the account. It is kept here while the form contains another host. */
  readonly savedKey: SavedKey | null;
  readonly rememberMe: boolean;
  readonly autoLogin: boolean;
  readonly ldap: boolean;
}

interface SavedKey {
  readonly key: string;
  readonly host: string | null;
}

/** The fields of a `User` that the form needs. */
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

/** LDAP logins need the password itself, so it can't be saved. */
const forgetDirectoryLogin = (fields: LoginFields): LoginFields =>
  fields.ldap ? { ...fields, rememberMe: false, autoLogin: false } : fields;

/**
 * Only keeps a saved key in the password field if the host is the one for which it was saved. The
 * port may differ.
 */
function keepKeyAtHome(fields: LoginFields): LoginFields {
  const { savedKey, serverUrl } = fields;
  if (!savedKey) return fields;
  const isAtHome = findHost(serverUrl) === savedKey.host;
  return { ...fields, password: isAtHome ? savedKey.key : "" };
}

/** Returns the values with which an account has logged in. */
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

/**
 * Returns the account without surrounding spaces, which would create a different account on this
 * computer.
 */
export const readAccount = ({ account }: Pick<LoginFields, "account">): string => account.trim();

/** Changes the account and fills in its saved key, unless a password was typed. */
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
  // LDAP logins can't use a saved key.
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
  /** The user reloaded the window while logged in. */
  readonly isReloaded: boolean;
  readonly isMeasuring: boolean;
}

/** Returns whether the first form of a page logs in automatically. */
export const logsInByItself = (fields: LoginFields, opening: Opening): boolean =>
  opening.isFirstWindow &&
  !opening.isMeasuring &&
  isComplete(fields) &&
  (fields.autoLogin || opening.isReloaded);
