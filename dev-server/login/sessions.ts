import { randomBytes } from "node:crypto";
import type { Clock } from "@dev-server/clock";
import { digest } from "@dev-server/company/people";

/**
 * One login. It begins with the request for server information and ends some time after its socket.
 */
export interface Session {
  /** 32 characters. Also the encryption key of the WebSocket. */
  readonly token: string;
  readonly id: string;
  readonly person: number;
  readonly device: string;
  readonly lang: string;
  readonly serverName: string;
  readonly issued: number;
  /** The login token that was used or issued. */
  authToken?: string;
  connected: boolean;
  /** A WebSocket uses this session, or did. */
  taken: boolean;
  endsAt?: number;
}

const WAITS_FOR_SOCKET = 60_000;
const OUTLIVES_SOCKET = 120_000;

export class Sessions {
  private readonly byToken = new Map<string, Session>();

  constructor(private readonly clock: Clock) {}

  begin(about: Pick<Session, "person" | "device" | "lang" | "serverName" | "authToken">): Session {
    this.forgetEnded();
    const session: Session = {
      ...about,
      token: randomBytes(16).toString("hex"),
      id: randomBytes(16).toString("hex"),
      issued: this.clock.now(),
      connected: false,
      taken: false,
    };
    this.byToken.set(session.token, session);
    return session;
  }

  /** Sessions without a WebSocket so far, newest first. */
  waiting(): Session[] {
    const oldest = this.clock.now() - WAITS_FOR_SOCKET;
    return [...this.byToken.values()]
      .filter((session) => !session.taken && session.issued >= oldest)
      .reverse();
  }

  living(token: string): Session | undefined {
    const session = this.byToken.get(token);
    return session && this.lives(session) ? session : undefined;
  }

  /** Finds a session by the digest of its id and a file name, which downloads send. */
  ofDownload(person: number, fileName: string, sid: string): Session | undefined {
    return this.find(person, ({ id }) => digest(`${id}${fileName}`) === sid);
  }

  ofId(person: number, sessionId: string): Session | undefined {
    return this.find(person, ({ id }) => id === sessionId);
  }

  /** Finds a session by the cookie that clients set for the back end. */
  ofCookie(person: number, sid: string): Session | undefined {
    return this.find(person, ({ id }) => digest(`${person}:${id}`) === sid);
  }

  private find(person: number, fits: (session: Session) => boolean): Session | undefined {
    const all = [...this.byToken.values()];
    return all.find((one) => one.person === person && this.lives(one) && fits(one));
  }

  lostSocket(session: Session): void {
    session.connected = false;
    session.endsAt = this.clock.now() + OUTLIVES_SOCKET;
  }

  end(session: Session): void {
    session.connected = false;
    this.byToken.delete(session.token);
  }

  private lives(session: Session): boolean {
    if (!session.taken) return session.issued >= this.clock.now() - WAITS_FOR_SOCKET;
    return session.connected || (session.endsAt ?? 0) > this.clock.now();
  }

  private forgetEnded(): void {
    for (const session of this.byToken.values()) {
      if (!this.lives(session)) this.byToken.delete(session.token);
    }
  }
}
