/** Initial values of the login form, from the installation and from the page's URL. */
import { AUTH_PASSWORD_FLAG, AUTH_TOKEN_FLAG } from "@/core/profile/auth-key";
import { parseValue } from "@/utils/parse-value";

export interface LoginDefaults {
  readonly server: string;
  readonly account: string;
  readonly authKey: string;
  /** `authKey` is a password. It has priority over the saved one. */
  readonly hasPassword: boolean;
  readonly rememberMe: boolean;
  readonly autoLogin: boolean;
  readonly ldap: boolean;
  /** The user can't change the server. */
  readonly lockServer: boolean;
}

type Values = Readonly<Record<string, unknown>>;

const BUILT_IN: Values = { rememberMe: true };

/** Keep a password such as "1e5" as text, although it is a number in JSON. */
function readText(value: unknown): string {
  if (typeof value === "number") return String(value);
  if (typeof value !== "string") return "";
  const parsed = parseValue(value);
  return typeof parsed === "string" ? parsed : value;
}

const readSwitch = (value: unknown): boolean =>
  Boolean(typeof value === "string" ? parseValue(value) : value);

/**
 * @param params parameters of the page's URL, which have priority over the installation's settings
 */
export function readLoginDefaults(
  installed: object | null | undefined,
  params: Readonly<Record<string, string>>,
): LoginDefaults {
  const values: Values = { ...BUILT_IN, ...installed, ...params };
  const [server, account, password, token, authKey] = [
    "server",
    "account",
    "password",
    "token",
    "authKey",
  ].map((name) => readText(values[name]));
  const key = [
    authKey,
    password && AUTH_PASSWORD_FLAG + password,
    token && AUTH_TOKEN_FLAG + token,
  ].find(Boolean);
  return {
    server: server ?? "",
    account: account ?? "",
    authKey: key ?? "",
    hasPassword: Boolean(password),
    rememberMe: readSwitch(values.rememberMe),
    autoLogin: readSwitch(values.autoLogin),
    ldap: readSwitch(values.ldap),
    lockServer: Boolean(server) && readSwitch(values.lock),
  };
}
