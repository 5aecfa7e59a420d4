import type { Chat, Person } from "@dev-server/company/types";
import type { Context } from "@dev-server/context";

/** Larger groups are listed without their members, which clients then fetch. */
const MEMBERS_LISTED = 50;

export function memberRecord(context: Context, person: Person): Record<string, unknown> {
  const { passwordDigest, disabled, ldap, idleStatus, signed, lastSeen, ...record } = person;
  return { ...record, status: context.connections.statusOf(person.id) };
}

/**
 * A chat as one receiver sees it. It needs all fields each time: clients keep the old value of a
 * missing one, so an unstarred chat would stay starred.
 */
export function chatRecord(context: Context, chat: Chat, receiver: number) {
  const { store } = context;
  const last = store.message(chat.gid, store.messageCount(chat.gid));
  return {
    gid: chat.gid,
    id: chat.id,
    type: chat.type,
    name: chat.name,
    createdDate: chat.createdDate,
    createdBy: chat.createdBy,
    ownedBy: chat.ownedBy,
    editedDate: chat.editedDate,
    lastActiveTime: last?.date ?? chat.createdDate,
    dismissDate: chat.dismissDate,
    mergedDate: chat.mergedDate,
    archiveDate: chat.archiveDate,
    public: chat.public,
    adminInvite: chat.adminInvite,
    admins: chat.admins,
    members: chat.members,
    committers: chat.committers,
    pinnedMessages: chat.pinnedMessages,
    mergedChats: chat.mergedChats,
    avatar: chatAvatar(context, chat),
    lastMessageInfo: last ?? null,
    ...store.marksOf(chat.gid, receiver),
  };
}

/** Stored pictures have a path, which gets the server's current address. */
export function chatAvatar({ address }: Context, { avatar, type }: Chat): unknown {
  const data = (avatar as { data?: { path?: unknown } } | null)?.data;
  const path = type === "bot" ? "backend/data/image/tavobot.png" : data?.path;
  return path ? { type: "image", data: { imgUrl: `${address}${path}` } } : avatar;
}

export function listedChat(context: Context, chat: Chat, receiver: number) {
  const { members, ...record } = chatRecord(context, chat, receiver);
  const leavesOut = chat.type === "system" || members.length > MEMBERS_LISTED;
  return leavesOut ? record : { ...record, members };
}

export function chatList(context: Context, person: number) {
  return Array.from(context.store.chatsOf(person), (chat) => listedChat(context, chat, person));
}
