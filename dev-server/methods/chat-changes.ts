import { pairGid } from "@dev-server/company/chats";
import type { Chat } from "@dev-server/company/types";
import type { Context } from "@dev-server/context";
import { type Asking, Refusal, type Reply } from "./method";
import { chatRecord } from "./records";

/** Changes a chat and returns it. */
export function changeChat({ clock, store }: Context, chat: Chat, fields: Partial<Chat>): Chat {
  // Clients ignore new members unless this date has increased.
  const editedDate = Math.max(clock.seconds(), chat.editedDate + 1);
  store.change({ kind: "chat", gid: chat.gid, fields: { ...fields, editedDate } });
  return { ...chat, ...fields, editedDate };
}

/** Replies with the changed fields and pushes them to the other members. */
export function tellFields(asking: Asking, chat: Chat, fields: Record<string, unknown>): Reply {
  const data = { gid: chat.gid, ...fields };
  const push = { method: asking.request.method, data };
  asking.context.connections.pushToChat(chat, push, asking.connection);
  return { data };
}

/**
 * Replies with the whole record and pushes it to the other members and to `also`: people who left.
 */
export function tellChat(asking: Asking, chat: Chat, also: readonly number[] = []): Reply {
  pushRecord(asking.context, asking.request.method, chat, also, asking.connection);
  return { data: chatRecord(asking.context, chat, asking.person.id) };
}

export function pushRecord(
  context: Context,
  method: string,
  chat: Chat,
  also: readonly number[] = [],
  except?: Asking["connection"],
): void {
  const { connections } = context;
  for (const connection of connections.concerned(chat, also)) {
    if (connection === except) continue;
    connection.send({ method, data: chatRecord(context, chat, connection.session.person) });
  }
}

type NewChat = Pick<Chat, "gid" | "type" | "members"> & Partial<Chat>;

export function newChat({ clock, store }: Context, createdBy: string, about: NewChat): Chat {
  const now = clock.seconds();
  const chat: Chat = {
    id: store.newChatId(),
    name: "",
    createdDate: now,
    createdBy,
    ownedBy: "",
    editedDate: now,
    dismissDate: 0,
    mergedDate: 0,
    archiveDate: 0,
    public: false,
    adminInvite: false,
    admins: [],
    committers: "",
    pinnedMessages: [],
    mergedChats: [],
    avatar: null,
    ...about,
  };
  store.change({ kind: "chat", gid: chat.gid, fields: chat });
  return chat;
}

/** The members of a one-to-one chat that doesn't exist yet; undefined if it can't be created. */
export function pairOf({ store }: Context, gid: string): number[] | undefined {
  const ids = /^\d+&\d+$/.test(gid) ? gid.split("&").map(Number) : [];
  const [a, b] = ids;
  if (a === undefined || b === undefined || pairGid(a, b) !== gid) return undefined;
  const people = [...new Set(ids)];
  return people.every((id) => store.person(id)?.deleted === false) ? people : undefined;
}

/** The first message or call to somebody creates the chat. Both get the new chat before it. */
export function chatToWriteTo({ context, person }: Asking, cgid: string): Chat {
  const known = context.store.chat(cgid);
  if (known) return known;
  const pair = pairOf(context, cgid);
  const ownBot = cgid === `${person.id}&tavobot`;
  if (!ownBot && !pair?.includes(person.id)) throw new Refusal("There is no such chat.");
  const chat = newChat(context, person.account, {
    gid: cgid,
    type: ownBot ? "bot" : "one2one",
    members: pair ?? [person.id],
  });
  pushRecord(context, "chatcreate", chat);
  return chat;
}
