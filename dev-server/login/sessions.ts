import { createHash, randomBytes } from "node:crypto";
import type { Clock } from "@dev-server/clock";

/** One login: it begins with the server information and outlives its socket for a while. */
export interface Session {
  /** 32 characters; the key of the socket's cipher. */
  readonly token: string;
  readonly id: string;
  readonly person: number;
  readonly device: string;
  readonly lang: string;
  readonly serverName: string;
  readonly issued: number;
  /** The login token that it used or was given. */
  authToken?: string;
  connected: boolean;
  /** Set once a socket has taken it. */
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

  /** Sessions whose socket may still come, newest first. */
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

  /** Downloads name their member and prove the session by a digest that holds its id. */
  ofDownload(person: number, fileName: string, sid: string): Session | undefined {
    for (const session of this.byToken.values()) {
      if (session.person !== person || !this.lives(session)) continue;
      const expected = createHash("md5").update(`${session.id}${fileName}`).digest("hex");
      if (expected === sid) return session;
    }
    return undefined;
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
