/*
 * Turns a connection into a logged-in one, and undoes that when it closes or is replaced. A login
 * request passes a second check of the credentials, pushes out other connections of the same
 * person and device, and registers its own connection before the replies go out and others are
 * told. A logout takes the connection out of that register first, so what remains there decides
 * whether the person is still online.
 */
import type { Person } from "@dev-server/company/types";
import type { Connection } from "@dev-server/connections";
import type { Context } from "@dev-server/context";
import { chatList, memberRecord } from "@dev-server/methods/records";
import type { Answer, Request } from "@dev-server/wire/envelope";
import { z } from "zod";
import { checkLogin } from "./credentials";

const CLOSED_AFTER_REFUSAL = 20_000;
const CLOSED_AFTER_KICK = 5_000;

/**
 * Exactly four parameters, and no unknown keys in the last one. A request of another shape makes
 * parse() throw and is refused like a wrong password.
 */
const loginParams = z.tuple([
  z.string(),
  z.string(),
  z.string(),
  z.strictObject({ status: z.string(), simple: z.boolean() }),
]);

/**
 * Second step of a login. It checks the key again, since the client now uses the login token that
 * it got in the first step.
 */
export function logIn(context: Context, connection: Connection, request: Request): boolean {
  const { session } = connection;
  const answer: Answer = { method: "userlogin", rid: request.rid };
  const sessionId: Answer = { method: "syssessionid", result: "success", sessionID: session.id };
  try {
    const [serverName, account, key, { status }] = loginParams.parse(request.params);
    const { person } = checkLogin(context, account, key);
    // A right key is not enough: it must belong to the person of this session, and the server name
    // must be the one from the first step. The error needs no text, because the catch block gives
    // the same answer to all failures.
    if (person.id !== session.person || serverName !== session.serverName) throw new Error();
    connection.status = status;
    // Must run before add(). It kicks each registered connection of this person with this device,
    // so in the reverse order the new connection would be kicked as well.
    kickSameDevice(context, connection);
    context.connections.add(connection);
    const signed = signIn(context, person);
    // `person` was read before signIn() changed the store, so `status` and `signed` come after the
    // spread and win over fields of the same name.
    const data = { ...memberRecord(context, person), status, signed };
    connection.send({ ...answer, result: "success", data });
    connection.send(sessionId);
    connection.send({ method: "chatgetlist", data: chatList(context, person.id) });
    announce(context, connection, person);
    context.store.peopleIndex.prepare();
    return true;
  } catch {
    const message = "Your account or password is not right.";
    connection.send({ ...answer, result: "fail", message });
    connection.send(sessionId);
    connection.close(CLOSED_AFTER_REFUSAL);
    return false;
  }
}

/** Removes a closed connection and notifies others. */
export function logOut(context: Context, connection: Connection): void {
  const { clock, connections, store } = context;
  const { person, device } = connection.session;
  connections.remove(connection);
  const others = [...connections.of(person)];
  const isReplaced = others.some((other) => other.session.device === device);
  // If another connection with this device is registered, the position is left to that one.
  if (!isReplaced && (connection.heard === undefined || connection.caughtUp)) {
    store.change({ kind: "device", person, device, position: store.position });
  }
  // With a phone and a desktop connected, closing the phone leaves one entry in `others`, so
  // nobody is told. Closing the desktop too stores `lastSeen` and sends the push.
  if (others.length === 0) {
    store.change({ kind: "person", id: person, fields: { lastSeen: clock.seconds() } });
    connections.pushToSubscribers(person, { method: "userlogout", data: { id: person } });
  }
}

export function kick({ connections }: Context, connection: Connection, reason: number): void {
  connection.send({ method: "userkickoff", reason });
  connections.remove(connection);
  connection.close(CLOSED_AFTER_KICK);
}

function kickSameDevice(context: Context, connection: Connection): void {
  for (const other of context.connections.of(connection.session.person)) {
    if (other.session.device === connection.session.device) kick(context, other, 1);
  }
}

/**
 * The person's own clients learn which device logged in. Subscribers get the same push without the
 * device.
 */
function announce(context: Context, connection: Connection, person: Person): void {
  const { connections } = context;
  const push: Answer = { method: "userlogin", data: memberRecord(context, person) };
  const { device } = connection.session;
  connections.pushToPerson(person.id, { ...push, device }, connection);
  connections.pushToSubscribers(person.id, push);
}

/** Returns the time of the first login of the day. */
function signIn({ clock, store }: Context, person: Person): number {
  const now = clock.seconds();
  // The number changes at midnight in the company's zone, which is given in minutes. With zone
  // 480, 57,599 seconds give floor(86,399 / 86,400) = 0, and 57,600 seconds give 1.
  const day = (seconds: number) =>
    Math.floor((seconds + store.company.plan.zone * 60) / (24 * 60 * 60));
  if (day(person.signed) === day(now)) return person.signed;
  store.change({ kind: "person", id: person.id, fields: { signed: now } });
  return now;
}
