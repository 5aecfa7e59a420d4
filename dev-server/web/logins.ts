/*
 * Hands out a random cookie for each login and finds the login again by the cookie of later
 * requests. The logins are kept in memory and end with this object.
 */
import { randomUUID } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";

export interface WebLogin {
  readonly person: number;
  /** Milliseconds. */
  readonly since: number;
}

const COOKIE = /(?:^|;\s*)login=([^;]*)/;

/** People who are logged in to the web application, by their cookie. */
export class WebLogins {
  private readonly byCookie = new Map<string, WebLogin>();

  find({ headers }: IncomingMessage): WebLogin | undefined {
    // Without a cookie this looks up the empty string, which is never a key because `begin` stores
    // random UUIDs.
    return this.byCookie.get(COOKIE.exec(headers.cookie ?? "")?.[1] ?? "");
  }

  begin(response: ServerResponse, login: WebLogin): WebLogin {
    const cookie = randomUUID();
    this.byCookie.set(cookie, login);
    // Must run before the response's headers are sent.
    response.setHeader("set-cookie", `login=${cookie}; Path=/backend/; SameSite=Lax; HttpOnly`);
    return login;
  }
}
