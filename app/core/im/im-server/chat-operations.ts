/**
 * Requests to the server for changing chats. Operations that wait for a reply resolve when the
 * stores are updated. The others take effect when the server sends the change.
 */
import { events } from "@/core/events";
import { Chat, createOne2OneChatGid, TYPES } from "@/core/im/chat";
import type { ChatMessage } from "@/core/im/chat-message";
import { askAboutChat, createChat } from "@/core/im/chats-server-api";
import { chatsStore } from "@/core/im/chats-store";
import { getAllUserConfig, getCurrentUser } from "@/core/profile";
import type { Member } from "@/core/profile/member";
import type { User } from "@/core/profile/user";
import { socket } from "@/core/server/app-socket";
import { VersionSupport } from "@/core/server/feature-versions";
import { failWhenOffline } from "@/core/server/request-failures";
import type { MethodParams, ServerMethod } from "@/core/server/server-methods";
import type { SocketMessage } from "@/core/server/socket-message";
import { CodedError } from "@/utils/coded-error";
import { timeSequence } from "@/utils/fuid";
import { toList } from "@/utils/list-helper";
import { EVENT_CHAT_ACTION } from "./events";

export { toggleFreezeChat } from "@/core/im/chats-server-api";

export const EVENT_CATEGORIES_CHANGED = "menu.categories.changed";

declare module "@/core/events" {
  interface EventMap {
    "menu.categories.changed": [];
  }
}

const write = <Method extends ServerMethod>(
  method: Method,
  ...params: MethodParams<Method>
): Promise<SocketMessage> => socket.send({ method, params });

const ask: typeof askAboutChat = (method, ...params) =>
  failWhenOffline(askAboutChat(method, ...params));

/** Runs an operation if the logged-in user has the permission. Otherwise no request is sent. */
function ifAllowed<Answer>(
  isAllowed: (user: User) => boolean,
  operation: (user: User) => Answer,
): Answer | undefined {
  const user = getCurrentUser();
  return user && isAllowed(user) ? operation(user) : undefined;
}

/** @param why message for extensions. The code determines the text for the user. */
const refuse = (why?: string, code = "ACTION_NOT_ALLOWED"): Promise<never> =>
  Promise.reject(new CodedError(code, why));

export const fetchChatList = (): Promise<unknown> => socket.sendAndListen("chatGetList");

type MemberOrID = number | Pick<Member, "id">;

/**
 * Returns the chat of these members and the user: an existing or new one-to-one chat, or a new
 * group.
 */
export async function createChatWithMembers(
  members: MemberOrID | readonly MemberOrID[],
  fields: Readonly<Record<string, unknown>> = {},
): Promise<Chat> {
  const user = getCurrentUser();
  if (!user) throw new Error("Cannot create a chat without a login.");
  const given = toList(members).map((member) => (typeof member === "number" ? member : member.id));
  const ids = [...new Set([...given, user.id])];
  const [first = user.id, second] = ids;
  const isPair = second !== undefined && ids.length === 2;
  const gid = isPair ? createOne2OneChatGid(first, second) : undefined;
  const known = gid === undefined ? undefined : chatsStore.peekCacheItem(gid);
  const type = isPair ? TYPES.one2one : TYPES.group;
  const chat = known ?? new Chat({ members: ids, createdBy: user.account, type, ...fields });
  return chat.isLocal ? createChat(chat) : chat;
}

/**
 * Inviting members to a one-to-one chat creates a new group. The one-to-one chat doesn't change.
 */
export const inviteMembersToChat = (
  chat: Chat,
  ids: readonly number[],
  fields?: Readonly<Record<string, unknown>>,
): Promise<Chat | unknown> | undefined =>
  ifAllowed(
    (user) => user.isSuperAdmin || chat.canInvite(user),
    () =>
      chat.isOne2One
        ? createChatWithMembers([...ids, ...chat.members], fields)
        : ask("chatInvite", chat.gid, ids),
  );

export const kickOfMemberFromChat = (
  chat: Chat,
  member: Pick<Member, "id">,
): Promise<unknown> | undefined =>
  ifAllowed(
    (user) => user.isSuperAdmin || chat.canKickOff(user, member),
    () => ask("chatKick", chat.gid, [member.id]),
  );

export const batchKickMemberFromChat = (
  chat: Chat,
  ids: readonly number[],
): Promise<unknown> | undefined =>
  ifAllowed(
    (user) => ids.every((id) => chat.canKickOff(user, { id })),
    () => ask("chatKick", chat.gid, ids),
  );

export async function joinOrExitChat(chat: Chat, join = true): Promise<unknown> {
  const result = await ask(join ? "chatJoin" : "chatLeave", chat.gid);
  // The reply doesn't contain the members of large groups, so the handler can't tell that the user
  // has left.
  if (result && !join) chatsStore.removeChat(chat.gid);
  if (result) events.emit(EVENT_CHAT_ACTION, chat, "join", join);
  return result;
}

export const exitChat = (chat: Chat): Promise<unknown> =>
  chat.canExit() ? joinOrExitChat(chat, false) : refuse();

export const addAdmins = (
  chat: Chat,
  ids: number | readonly number[],
): Promise<unknown> | undefined =>
  ifAllowed(
    (user) => user.isSuperAdmin || chat.canSetAdmins(user),
    ({ id }) => ask("chatAddAdmins", chat.gid, toList(ids), id),
  );

export const removeAdmins = (
  chat: Chat,
  ids: number | readonly number[],
): Promise<unknown> | undefined =>
  ifAllowed(
    (user) => user.isSuperAdmin || chat.canSetAdmins(user),
    ({ id }) => ask("chatRemoveAdmins", chat.gid, toList(ids), id),
  );

export async function changeOwnership(chat: Chat, owner: number): Promise<unknown> {
  const user = getCurrentUser();
  if (!user || !(user.isSuperAdmin || chat.isOwner(user))) return refuse();
  return ask("chatChangeOwnership", chat.gid, owner);
}

export async function dismissChat(chat: Chat): Promise<void> {
  const user = getCurrentUser();
  if (!user || !chat.canDismiss(user)) return refuse();
  if (await ask("chatDismiss", chat.gid)) events.emit(EVENT_CHAT_ACTION, chat, "dismiss");
}

/** Waits for the reply, because merging can't be undone and callers then open the other group. */
export async function mergeChat(chat: Chat, { gid }: Pick<Chat, "gid">): Promise<unknown> {
  const user = getCurrentUser();
  if (!user || !(user.isSuperAdmin || chat.isOwner(user))) return refuse();
  return ask("chatMerge", chat.gid, gid);
}

export async function renameChat(
  chat: Chat | null | undefined,
  name: string,
): Promise<SocketMessage> {
  const user = getCurrentUser();
  if (!chat || !user || !(user.isSuperAdmin || chat.canRename(user))) {
    return refuse("You have no permission to rename the chat.", "CANNOT_RENAME_CHAT");
  }
  if (chat.isLocal) return refuse("Cannot rename a local chat.", "CANNOT_RENAME_CHAT");
  return write("chatRename", chat.gid, name);
}

export const setChatCommitters = (chat: Chat, committers: string): Promise<SocketMessage> =>
  write("chatSetCommitters", chat.gid, committers);

export const toggleChatGroupPublic = (chat: Chat, isPublic: boolean): Promise<SocketMessage> =>
  write("chatSetVisibility", chat.gid, isPublic);

export const toggleChatPublic = (chat: Chat): Promise<SocketMessage> =>
  toggleChatGroupPublic(chat, !chat.public);

export interface ChatGroupSettings {
  readonly public: boolean;
  /**
   * Only administrators can invite members. Ignored for public groups, which everybody can join.
   */
  readonly adminInvite?: boolean;
  /**
   * Members who can send messages: a keyword for everybody or for administrators, or a list of ids.
   */
  readonly committers: string | Iterable<number | string>;
}

export async function setChatGroupSettings(
  chat: Chat,
  { public: isPublic, adminInvite = false, committers }: ChatGroupSettings,
): Promise<unknown> {
  const speakers = typeof committers === "string" ? committers : [...committers].join(",");
  if (getCurrentUser()?.isVersionSupport(VersionSupport.chatSetConfig)) {
    const settings = { public: isPublic, adminInvite: !isPublic && adminInvite };
    return ask("chatSetConfig", chat.gid, { ...settings, committers: speakers });
  }
  await toggleChatGroupPublic(chat, isPublic);
  // Both requests need the same permission, so one reply is enough to report a refusal.
  return ask("chatSetCommitters", chat.gid, speakers);
}

/** A text on a coloured background, with emoji as shortnames, or an uploaded picture. */
export type NewChatAvatar =
  | {
      readonly type: "text";
      readonly data: { readonly bgColor: string; readonly customText: string };
    }
  | { readonly type: "image"; readonly data: { readonly imgId: string | number } };

export const setChatAvatar = ({ gid }: Chat, avatar: NewChatAvatar): Promise<unknown> =>
  ask("chatSetAvatar", gid, avatar);

/** The server can only change chats that exist there. */
async function ensureOnServer(chat: Chat): Promise<void> {
  if (chat.isLocal) await createChat(chat);
}

export async function toggleChatArchive(chat: Chat, archive?: boolean): Promise<unknown> {
  const flag = archive ?? !chat.isArchived;
  await ensureOnServer(chat);
  return ask("chatArchive", flag, chat.gid);
}

export async function toggleChatStar(chat: Chat, star?: unknown): Promise<SocketMessage> {
  const flag = star === undefined ? !chat.star : Boolean(star);
  await ensureOnServer(chat);
  return write("chatStar", flag, chat.gid);
}

export async function toggleMuteChat(chat: Chat, mute?: unknown): Promise<SocketMessage> {
  const flag = mute === undefined ? !chat.mute : Boolean(mute);
  await ensureOnServer(chat);
  return write("chatMute", flag, chat.gid);
}

export async function toggleHideChat(chat: Chat, hide?: boolean): Promise<void> {
  const flag = hide ?? !chat.hidden;
  await ensureOnServer(chat);
  const result = await ask("chatHide", flag, chat.gid);
  if (result instanceof Chat) events.emit(EVENT_CHAT_ACTION, result, "hide", result.hidden);
}

/**
 * Moves chats to a category. An empty name is the default category. Waits for the reply, because
 * chat lists that are rendered earlier would restore the previous category in the settings.
 */
export async function setChatCategory(
  chats: Chat | readonly Chat[],
  category: string,
): Promise<unknown> {
  if (chats instanceof Chat) await ensureOnServer(chats);
  const gids = toList(chats).map(({ gid }) => gid);
  return ask("chatSetCategory", gids, category);
}

/** Creates an empty category for groups. */
export function addCategory(name: string): void {
  const settings = getAllUserConfig();
  if (!settings) return;
  const order = timeSequence();
  settings.groupsCategories = { ...settings.groupsCategories, [name]: { order, key: order } };
  events.emit(EVENT_CATEGORIES_CHANGED);
}

const mayPin =
  (chat: Chat) =>
  (user: User): boolean =>
    chat.isOne2One || chat.isAdmin(user);

export const pinMessage = (
  chat: Chat,
  ids: number | readonly number[],
): Promise<unknown> | undefined =>
  ifAllowed(mayPin(chat), ({ id }) => ask("chatPinMessages", chat.gid, toList(ids), id));

export const unpinMessage = (
  chat: Chat,
  ids: number | readonly number[],
): Promise<unknown> | undefined =>
  ifAllowed(mayPin(chat), ({ id }) => ask("chatUnpinMessages", chat.gid, toList(ids), id));

/** Recalls a message for all members. */
export async function deleteChatMessage(message: ChatMessage, chat: Chat): Promise<unknown> {
  const user = getCurrentUser();
  if (!user || !(message.canDelete(user) || chat.isAdmin(user))) {
    return refuse("Current use can't delete the message.", "CANNOT_RECALL_MESSAGE");
  }
  return ask("messageRetract", [{ ...message.plainServer(), deleted: true }]);
}
