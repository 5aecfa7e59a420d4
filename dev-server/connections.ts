import type { Chat } from "./company/types";
import type { Session } from "./login/sessions";
import type { Store } from "./store/store";
import { isMember } from "./store/store";
import type { Answer } from "./wire/envelope";

/** A logged-in client: a WebSocket, or a simulated person inside the server. */
export interface Connection {
  readonly session: Session;
  readonly account: string;
  status: string;
  /** Ids of the people whose status changes are pushed to this client. */
  readonly subscriptions: Set<number>;
  /**
   * Position in the store's event log when this device last disconnected; undefined for a new one.
   */
  readonly heard: number | undefined;
  /** The client has requested the messages it missed. */
  caughtUp: boolean;
  send(answer: Answer): void;
  /** Closes the connection after `delay` milliseconds, unless the client closes it first. */
  close(delay?: number): void;
  /** Drops the connection without a close frame, like a network failure. */
  cut(): void;
}

export class Connections {
  private readonly byPerson = new Map<number, Set<Connection>>();

  constructor(private readonly store: Store) {}

  add(connection: Connection): void {
    const own = this.byPerson.get(connection.session.person) ?? new Set();
    this.byPerson.set(connection.session.person, own.add(connection));
  }

  remove(connection: Connection): void {
    const own = this.byPerson.get(connection.session.person);
    own?.delete(connection);
    if (own?.size === 0) this.byPerson.delete(connection.session.person);
  }

  of(person: number): Iterable<Connection> {
    return [...(this.byPerson.get(person) ?? [])];
  }

  *all(): Iterable<Connection> {
    for (const own of this.byPerson.values()) yield* own;
  }

  isOnline(person: number): boolean {
    return this.byPerson.has(person);
  }

  statusOf(person: number): string {
    const own = this.byPerson.get(person);
    if (own) return [...own].at(-1)?.status ?? "online";
    return this.store.person(person)?.idleStatus ?? "offline";
  }

  pushToPerson(person: number, push: Answer, except?: Connection): void {
    for (const connection of this.of(person)) if (connection !== except) connection.send(push);
  }

  /** The connections of a chat's members, and of `also`: people who have just left. */
  *concerned(chat: Chat, also: readonly number[] = []): Iterable<Connection> {
    for (const [person, own] of this.byPerson) {
      if (isMember(chat, person) || also.includes(person)) yield* own;
    }
  }

  pushToChat(chat: Chat, push: Answer, except?: Connection): void {
    for (const connection of this.concerned(chat)) {
      if (connection !== except) connection.send(push);
    }
  }

  pushToSubscribers(person: number, push: Answer): void {
    for (const connection of this.all()) {
      if (connection.session.person === person || !connection.subscriptions.has(person)) continue;
      connection.send(push);
    }
  }
}
