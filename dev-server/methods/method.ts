import type { Chat, Person } from "@dev-server/company/types";
import type { Connection } from "@dev-server/connections";
import type { Context } from "@dev-server/context";
import { isMember, type Store } from "@dev-server/store/store";
import type { Answer, Request } from "@dev-server/wire/envelope";
import { z } from "zod";

/** A request with its sender. */
export interface Asking {
  context: Context;
  connection: Connection;
  person: Person;
  request: Request;
}

export type Reply = Pick<Answer, "data" | "pager" | "module">;

export interface Method {
  /** The server version that introduced the method. */
  since: string;
  /** Values beside `params`. Only a few methods have any. */
  fields: z.ZodType;
  params: z.ZodType;
  /** Returns the reply, or undefined if the client expects none. */
  run(asking: Asking, params: unknown, fields: unknown): Reply | undefined;
}

/** A refused request. The message is sent to the client. */
export class Refusal extends Error {}

/** A refusal that only a faulty client can cause. It is recorded for tests. */
export class Misuse extends Refusal {}

/** Some requests name their sender, who must be the one logged in. */
export function checkSelf(asking: Asking, named: number): void {
  if (named !== asking.person.id) throw new Misuse("The sender named is not who is logged in.");
}

const noFields = z.strictObject({});

interface Definition<P extends z.ZodType, F extends z.ZodType> {
  since?: string;
  params: P;
  fields?: F;
  run(asking: Asking, params: z.output<P>, fields: z.output<F>): Reply | undefined;
}

export function method<P extends z.ZodType, F extends z.ZodType = typeof noFields>(
  definition: Definition<P, F>,
): Method {
  const { since = "6.0", fields = noFields, params, run } = definition;
  return {
    since,
    fields,
    params,
    // `answer` has parsed both values with the schemas above.
    run: (asking, given, others) => run(asking, given as z.output<P>, others as z.output<F>),
  };
}

type Rule = (chat: Chat, person: Person) => boolean;
type StoreRule = (chat: Chat, person: Person, store: Store) => boolean;

interface ChatDefinition<P extends z.ZodType> {
  since?: string;
  params: P;
  /** Returns the gid among the parameters. */
  chat: (params: z.output<P>) => string;
  /** The request is allowed if one of these holds. */
  may: readonly StoreRule[];
  run(asking: Asking, chat: Chat, params: z.output<P>): Reply | undefined;
}

/**
 * A method on a chat. Unknown and forbidden chats get the same refusal, so that none is revealed.
 */
export function chatMethod<P extends z.ZodType>(definition: ChatDefinition<P>): Method {
  return method({
    since: definition.since,
    params: definition.params,
    run(asking, params) {
      const chat = allowedChat(asking, definition.chat(params), definition.may);
      return definition.run(asking, chat, params);
    },
  });
}

export function allowedChat(asking: Asking, gid: string, may: readonly StoreRule[]): Chat {
  const { store } = asking.context;
  const chat = store.chat(gid);
  if (!chat || !may.some((rule) => rule(chat, asking.person, store))) {
    throw new Refusal("You are not allowed to do this in this chat.");
  }
  return chat;
}

const isOpen = (chat: Chat) => chat.dismissDate === 0;

export const member: Rule = (chat, person) => isMember(chat, person.id);
export const reader: StoreRule = (chat, person, store) => store.mayRead(chat, person.id);
export const superAdmin: Rule = (_, person) => person.admin === "super";
export const publicGroup: Rule = (chat) => chat.public && chat.type === "group";
export const group: Rule = (chat) => chat.type === "group";

export const owner: Rule = (chat, { account }) =>
  chat.type !== "one2one" && (chat.ownedBy || chat.createdBy) === account;

export const admin: Rule = (chat, person) =>
  chat.type !== "one2one" &&
  ((chat.type === "system" && superAdmin(chat, person)) ||
    owner(chat, person) ||
    chat.admins.includes(person.id));

export const speaker: Rule = (chat, person) => {
  if (chat.type === "one2one" || chat.committers === "" || chat.committers === "$ALL") return true;
  if (chat.committers === "$ADMINS") return admin(chat, person);
  return chat.committers.split(",").includes(String(person.id));
};

export const inviter: Rule = (chat, person) =>
  isOpen(chat) &&
  chat.type !== "system" &&
  chat.members.includes(person.id) &&
  (admin(chat, person) || (speaker(chat, person) && (!chat.adminInvite || chat.public)));

export const joiner: Rule = (chat) =>
  isOpen(chat) && chat.public && chat.type === "group" && !chat.adminInvite;

export const adminSetter: Rule = (chat, person) =>
  (chat.type === "system" && superAdmin(chat, person)) || owner(chat, person);

/** The rule holds and the group hasn't been disbanded. */
export const whileOpen =
  (rule: Rule): Rule =>
  (chat, person) =>
    isOpen(chat) && rule(chat, person);

export const both =
  (first: Rule, second: Rule): Rule =>
  (chat, person) =>
    first(chat, person) && second(chat, person);

export const canWrite: Rule = (chat, person) =>
  isOpen(chat) && chat.archiveDate === 0 && member(chat, person) && speaker(chat, person);

export const gid = z.string().min(1);
/** Most methods take the gid first. Those that set a flag take the flag first. */
export const gidFirst = ([chat]: readonly [string, ...unknown[]]): string => chat;
export const gidSecond = ([, chat]: readonly [unknown, string]): string => chat;
export const id = z.int().min(1);
export const ids = z.array(id);
export const nothing = z.union([z.undefined(), z.tuple([])]);
