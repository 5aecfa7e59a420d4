/*
 * Gives tests a handle on the running server. Most methods resolve an account to a person first
 * and then change the store, push to connections, or both. Messages and other requests go through
 * the same answer function with a session of that person, so they meet the usual checks. Where a
 * change also ends connections, the store is changed before the clients are kicked.
 */
import { randomUUID } from "node:crypto";
import { digest } from "@dev-server/company/people";
import type { Message } from "@dev-server/company/types";
import type { Connection } from "@dev-server/connections";
import type { Context } from "@dev-server/context";
import type { Update } from "@dev-server/files/updates";
import { issueSession } from "@dev-server/login/inner-login";
import { kick } from "@dev-server/login/socket-login";
import { answer } from "@dev-server/methods";
import { notify } from "@dev-server/methods/notify";
import { memberRecord } from "@dev-server/methods/records";
import type { Notification } from "@dev-server/store/changes";
import type { Answer } from "@dev-server/wire/envelope";
import { type Noise, startNoise } from "./noise";

type Written = Partial<Pick<Message, "type" | "contentType" | "data" | "gid">>;

/** Lets tests act as the server, or as a person with that person's usual rights. */
export class Actions {
  /**
   * One connection per account, created at the first request and used again for later ones.
   */
  private readonly connections = new Map<string, Connection>();
  /**
   * Does nothing until a noise has been started, so stopNoise can be called at any time.
   */
  private endNoise = () => {};

  constructor(private readonly context: Context) {}

  /** Sends a message as somebody, who needn't be connected. */
  write(account: string, cgid: string, content: string, more: Written = {}): Message {
    const user = this.person(account).id;
    // Values in more replace these defaults. The chat, content, sender and deleted flag are added
    // afterwards, so they can't be replaced.
    const message = { gid: randomUUID(), type: "normal", contentType: "plain", data: "", ...more };
    const params = [[{ ...message, cgid, content, user, deleted: false }]];
    const [stored] = this.ask(account, "messagesend", params) as Message[];
    if (!stored) throw new Error("nothing was stored");
    return stored;
  }

  /** Runs any request as somebody and returns the reply's data. */
  ask(account: string, method: string, params: unknown, fields: Record<string, unknown> = {}) {
    const known = this.connections.get(account);
    const connection = known ?? issueSession(this.context, this.person(account));
    this.connections.set(account, connection);
    const head = { version: "8.0", device: "control", lang: "en", rid: randomUUID() };
    const reply = answer(this.context, connection, { ...head, method, params, fields });
    // Turns a failed reply into an exception, so a test doesn't go on with a refused request.
    // Without any reply the result is undefined.
    if (reply?.result === "fail") throw new Error(reply.message);
    return reply?.data;
  }

  /** Pushes any message to all clients of somebody. */
  push(account: string, message: Answer): void {
    this.context.connections.pushToPerson(this.person(account).id, message);
  }

  /**
   * Inside the body, notify means the imported function, not this method. The same goes for kick
   * and startNoise below.
   */
  notify(account: string, about: Partial<Notification>): Notification {
    return notify(this.context, this.person(account).id, about);
  }

  /** Reasons are 1: logged in elsewhere, 2: password changed, 3: deleted, 4: disabled. */
  kick(account: string, reason: number): void {
    const { connections } = this.context;
    for (const connection of connections.of(this.person(account).id)) {
      kick(this.context, connection, reason);
    }
  }

  /** Drops the connections of one person or of everybody, like a network failure. */
  cut(account?: string): void {
    // Copied first because all() walks the live map, which may lose entries while connections are
    // being cut. An unknown account matches nothing here and causes no error.
    for (const connection of [...this.context.connections.all()]) {
      if (account === undefined || connection.account === account) connection.cut();
    }
  }

  changePassword(account: string, password: string): void {
    const { id } = this.person(account);
    const fields = { passwordDigest: digest(password) };
    this.context.store.change({ kind: "person", id, fields });
    // Password and tokens are both replaced before the kick, so a client that reconnects at once
    // meets the new state.
    this.context.store.change({ kind: "tokens", id, tokens: [] });
    this.kick(account, 2);
  }

  setDisabled(account: string, disabled: boolean): void {
    this.context.store.change({
      kind: "person",
      id: this.person(account).id,
      fields: { disabled },
    });
    if (disabled) this.kick(account, 4);
  }

  deletePerson(account: string): void {
    const { id } = this.person(account);
    this.context.store.change({ kind: "person", id, fields: { deleted: true } });
    // Looks the person up again to build the record from the state after the deletion. The lookup
    // has to find deleted people too, or person() would throw.
    const data = [memberRecord(this.context, this.person(account))];
    for (const connection of this.context.connections.all()) {
      connection.send({ method: "usergetdeleted", data });
    }
    // Comes last, so that the person's own clients are sent the deletion before they are kicked.
    this.kick(account, 3);
  }

  /** Offers a client update and returns the public key for its signature. */
  offerUpdate(update: Update): string {
    const { address, control, updates } = this.context;
    const { clientUpdate, publicKey } = updates.offer(update, address);
    // Replaces only clientUpdate and keeps the other server information.
    control.serverInfo = { ...control.serverInfo, clientUpdate };
    return publicKey;
  }

  /** Sets the status that others see while this person has no client connected. */
  setStatus(account: string, status: string): void {
    const { connections, store } = this.context;
    const { id } = this.person(account);
    store.change({ kind: "person", id, fields: { idleStatus: status } });
    connections.pushToSubscribers(id, { method: "userupdate", data: { id, status } });
  }

  startNoise(noise: Noise): void {
    // Without this, the end function of a running noise would be overwritten and nothing could
    // stop it any more.
    this.stopNoise();
    this.endNoise = startNoise(this.context, this, noise);
  }

  stopNoise(): void {
    // The function stays in place afterwards, so a second stop, or a start after a stop, calls it
    // again. It has to tolerate that.
    this.endNoise();
  }

  shiftClock(milliseconds: number): void {
    this.context.clock.shift(milliseconds);
  }

  /**
   * Indexes begin at 1 and include the last message: from 3 in a chat of five gives 3, 4 and 5.
   * Indexes without a message are skipped, so a place in the result needn't match a message's
   * index.
   */
  messages(cgid: string, from = 1): Message[] {
    const { store } = this.context;
    const messages: Message[] = [];
    for (let index = from; index <= store.messageCount(cgid); index++) {
      const message = store.message(cgid, index);
      if (message) messages.push(message);
    }
    return messages;
  }

  /** Returns the gid of a group. */
  chatNamed(name: string): string {
    // Names have to match exactly, and the first match wins if several chats share one.
    for (const chat of this.context.store.allChats()) if (chat.name === name) return chat.gid;
    throw new Error(`no chat is called ${name}`);
  }

  /**
   * Throws for an unknown account, so a misspelled name in a test fails at once.
   */
  private person(account: string) {
    const person = this.context.store.personByLogin(account);
    if (!person) throw new Error(`nobody is called ${account}`);
    return person;
  }
}
