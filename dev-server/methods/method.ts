import type { Chat, Person } from "@dev-server/company/types";
import type { Connection } from "@dev-server/connections";
import type { Context } from "@dev-server/context";
import { isMember } from "@dev-server/store/store";
import type { Answer, Request } from "@dev-server/wire/envelope";
import { z } from "zod";

/** Who asks, and over which connection. */
export interface Asking {
  context: Context;
  connection: Connection;
  person: Person;
  request: Request;
}

export type Reply = Pick<Answer, "data" | "pager" | "module">;

export interface Method {
  /** The lowest server version that knows it. */
  since: string;
  /** Some requests carry values beside `params`; all others are strangers. */
  fields: z.ZodType;
  params: z.ZodType;
  /** Answers, or gives nothing when the client expects no reply. */
  run(asking: Asking, params: unknown, fields: unknown): Reply | undefined;
}

/** The server says no; the text reaches the client. */
export class Refusal extends Error {}

/** A refusal that no sound client brings upon itself: it is noted. */
export class Misuse extends Refusal {}

/** Requests name their sender; they are compared with who is logged in, never believed. */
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
    // The dispatcher parses both with the schemas beside this function.
    run: (asking, given, others) => run(asking, given as z.output<P>, others as z.output<F>),
  };
}

type Rule = (chat: Chat, person: Person) => boolean;

interface ChatDefinition<P extends z.ZodType> {
  since?: string;
  params: P;
  /** Which of the parameters names the chat. */
  chat: (params: z.output<P>) => string;
  /** One of these must hold. */
  may: readonly Rule[];
  run(asking: Asking, chat: Chat, params: z.output<P>): Reply | undefined;
}

/** A method on a chat: only who may use it learns that the chat exists. */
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

export function allowedChat(asking: Asking, gid: string, may: readonly Rule[]): Chat {
  const chat = asking.context.store.chat(gid);
  if (!chat || !may.some((rule) => rule(chat, asking.person))) {
    throw new Refusal("You are not allowed to do this in this chat.");
  }
  return chat;
}

const isOpen = (chat: Chat) => chat.dismissDate === 0;

export const member: Rule = (chat, person) => isMember(chat, person.id);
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

/** Whether a rule holds and the group still stands. */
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
/** Most methods name their chat first, those that set a flag name it second. */
export const gidFirst = ([chat]: readonly [string, ...unknown[]]): string => chat;
export const gidSecond = ([, chat]: readonly [unknown, string]): string => chat;
export const id = z.int().min(1);
export const ids = z.array(id);
export const nothing = z.union([z.undefined(), z.tuple([])]);
