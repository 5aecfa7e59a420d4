import { randomBytes } from "node:crypto";
import { digest } from "@dev-server/company/people";
import type { Person } from "@dev-server/company/types";
import type { Context } from "@dev-server/context";
import { LoginRefused } from "./refused";

const DAY = 86_400_000;
const TOKENS_KEPT = 50;

export interface Login {
  person: Person;
  /** Set if the key was made from a login token. */
  authToken?: string;
}

/**
 * A key is the MD5 of the password, or made from a login token and the time, or the plain password
 * for accounts of the directory. `account` must be spelled as the client sent it, since it is part
 * of the second kind.
 */
export function checkLogin(context: Context, account: string, key: string): Login {
  const { store, control } = context;
  const refusal = control.loginRefusal(account);
  if (refusal) throw refusal;
  const person = store.personByLogin(account);
  if (!person || person.deleted || key === "") throw new LoginRefused(401);
  if (person.disabled) throw new LoginRefused(403);
  if (isTokenKey(key)) {
    const authToken = tokenOf(context, person, account, key);
    if (authToken) return { person, authToken };
    const message = "Your login has expired, please enter your password again.";
    throw new LoginRefused(401, JSON.stringify({ message, data: "Invalid Token." }));
  }
  const given = person.ldap ? digest(key) : key.toLowerCase();
  if (given !== person.passwordDigest) throw new LoginRefused(401);
  return { person };
}

export function issueToken(context: Context, person: number, replaces?: string): string {
  const { clock, store } = context;
  const token = randomBytes(32).toString("hex");
  const issued = clock.now();
  const others = living(context, person).slice(1 - TOKENS_KEPT);
  store.change({ kind: "tokens", id: person, tokens: [...others, { token, issued, replaces }] });
  return token;
}

function isTokenKey(key: string): boolean {
  return /^[0-9a-f]{64}$/.test(key) && digest(key.slice(0, 32)) === key.slice(32);
}

function tokenOf(context: Context, person: Person, account: string, key: string) {
  const window = context.options.authTokenWindow;
  const now = Math.round(context.clock.now() / 1000 / window);
  const tokens = living(context, person.id);
  const found = tokens.find(({ token }) =>
    [now, now - 1, now + 1].some((n) => digest(`${account}${token}${n}`) === key.slice(0, 32)),
  );
  if (found?.replaces) {
    // The client has its new token, so the old one can be revoked.
    const left = tokens
      .filter(({ token }) => token !== found.replaces)
      .map(({ token, issued, replaces }) =>
        token === found.token ? { token, issued } : { token, issued, replaces },
      );
    context.store.change({ kind: "tokens", id: person.id, tokens: left });
  }
  return found?.token;
}

function living({ clock, options, store }: Context, person: number) {
  const oldest = clock.now() - options.authTokenLifetime * DAY;
  return store.tokensOf(person).filter(({ issued }) => issued > oldest);
}
