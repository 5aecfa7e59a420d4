/** What proves a login: the digest of a password, or a token that the server gave. */
import { md5 } from "@/utils/md5";

/** Stored keys begin with the mark of their kind. */
export const AUTH_PASSWORD_FLAG = "%%%PWD_FLAG%%% ";
export const AUTH_TOKEN_FLAG = "%%%TOKEN_FLAG%%% ";

export interface AuthKeyInfo {
  readonly type: "password" | "token";
  readonly key: string;
}

export const isDigest = (text: string): boolean => /^[\da-f]{32}$/i.test(text);
const isToken = (text: string): boolean => /^[\da-z]{64}$/i.test(text);

/** Reads what is stored, came from the configuration or was typed. */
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

/** The stored form of a password, which may be typed, a digest or stored already. */
export function storedPassword(text: string): string {
  const key = text.startsWith(AUTH_PASSWORD_FLAG) ? text.slice(AUTH_PASSWORD_FLAG.length) : text;
  return key === "" ? "" : AUTH_PASSWORD_FLAG + (isDigest(key) ? key : md5(key));
}

export interface LoginProof {
  readonly account: string;
  /** The key as it is stored. */
  readonly authKey: string;
  readonly ldap: boolean;
  /** The server's present time in milliseconds. */
  readonly now: number;
  /** How long a key made from a token holds, in seconds. */
  readonly tokenAuthWindow: number;
}

const TOKEN_LENGTH = 64;
const PROOF_LENGTH = 32;

function proofOfToken({ account, now, tokenAuthWindow }: LoginProof, token: string): string {
  if (token.length !== TOKEN_LENGTH) return token.slice(0, PROOF_LENGTH);
  return md5(`${account}${token}${Math.round(now / 1000 / tokenAuthWindow)}`);
}

/** What the server gets to see. The company's directory alone wants the password as it was typed. */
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
