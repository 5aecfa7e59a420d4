/** Login keys: the digest of a password, or a token from the server. */
import { md5 } from "@/utils/md5";

/** Stored keys begin with the prefix of their type. */
export const AUTH_PASSWORD_FLAG = "%%%PWD_FLAG%%% ";
export const AUTH_TOKEN_FLAG = "%%%TOKEN_FLAG%%% ";

export interface AuthKeyInfo {
  readonly type: "password" | "token";
  readonly key: string;
}

const isDigest = (text: string): boolean => /^[\da-f]{32}$/i.test(text);
const isToken = (text: string): boolean => /^[\da-z]{64}$/i.test(text);

/** Reads a key that was saved, configured or entered by the user. */
export function parseAuthKey(text: unknown): AuthKeyInfo {
  if (typeof text !== "string" || text === "") return { type: "password", key: "" };
  if (text.startsWith(AUTH_TOKEN_FLAG)) {
    return { type: "token", key: text.slice(AUTH_TOKEN_FLAG.length) };
  }
  if (text.startsWith(AUTH_PASSWORD_FLAG)) {
    return { type: "password", key: text.slice(AUTH_PASSWORD_FLAG.length) };
  }
  if (isToken(text)) return { type: "token", key: text };
  return { type: "password", key: isDigest(text) ? text : md5(text) };
}

/** Returns the stored form of a password. Accepts plain text, a digest or the stored form. */
export function storedPassword(text: string): string {
  const key = text.startsWith(AUTH_PASSWORD_FLAG) ? text.slice(AUTH_PASSWORD_FLAG.length) : text;
  return key === "" ? "" : AUTH_PASSWORD_FLAG + (isDigest(key) ? key : md5(key));
}

export interface LoginProof {
  readonly account: string;
  /** The key in its stored form. */
  readonly authKey: string;
  readonly ldap: boolean;
  /** Current time of the server in milliseconds. */
  readonly now: number;
  /** Validity of a key that is created from a token, in seconds. */
  readonly tokenAuthWindow: number;
}

const TOKEN_LENGTH = 64;
const PROOF_LENGTH = 32;

function proofOfToken({ account, now, tokenAuthWindow }: LoginProof, token: string): string {
  if (token.length !== TOKEN_LENGTH) return token.slice(0, PROOF_LENGTH);
  return md5(`${account}${token}${Math.round(now / 1000 / tokenAuthWindow)}`);
}

/** Returns the key that is sent to the server. Only LDAP logins send the password itself. */
export function keyForServer(login: LoginProof): string {
  const { authKey, ldap } = login;
  if (ldap && !authKey.includes(AUTH_TOKEN_FLAG)) {
    return authKey.startsWith(AUTH_PASSWORD_FLAG)
      ? authKey.slice(AUTH_PASSWORD_FLAG.length)
      : authKey;
  }
  const { type, key } = parseAuthKey(authKey);
  if (type === "password") return key === "" || isDigest(key) ? key : md5(key);
  const proof = proofOfToken(login, key);
  return proof + md5(proof);
}
