/**
 * Handlers for messages from the server about chats. They update the stores before the request that
 * caused the message resolves.
 */
import { showToast } from "@/components/messager";
import { showAlert } from "@/components/modal";
import config from "@/config";
import { executeCommand, isRegisteredCommand } from "@/core/commander";
import type { RawValues } from "@/core/db/entity";
import { events } from "@/core/events";
import { deptsStore } from "@/core/members/depts-store";
import { getCurrentUser, getCurrentUserID } from "@/core/profile";
import type { SocketHandler, SocketHandlers } from "@/core/server/app-socket";
import { VersionSupport } from "@/core/server/feature-versions";
import { isRecord } from "@/utils/is-record";
import { type Chat, getTavobotGid, NOTIFICATION_CHAT_GID, toIds } from "./chat";
import { TYPES } from "./chat-message";
import { chatMessagesStore } from "./chat-messages-store";
import { chatsStore, createChat, fetchChatMembersFromRemote } from "./chats-store";
import { endChatTyping, updateChatTyping } from "./im-chat-typing";
import { EVENT_DISMISSED_CHAT, EVENT_MERGED_CHAT, GroupManagementEvent } from "./im-server/events";

declare module "@/core/commander" {
  interface CommandMap {
    tryDisconnectConference: [gid: string];
  }
}

export { GroupManagementEvent };

/** Reads records from a list, from the values of an object, or from a single record. */
function toRecords(data: unknown, isOne: (data: RawValues) => boolean): RawValues[] {
  if (Array.isArray(data)) return data.filter(isRecord);
  if (!isRecord(data)) return [];
  return isOne(data) ? [data] : Object.values(data).filter(isRecord);
}

/** Creates a handler that ignores errors and invalid data. */
const onSuccess =
  <Answer>(handle: (data: RawValues) => Answer | undefined): SocketHandler<Answer> =>
  ({ isSuccess, data }) =>
    isSuccess && isRecord(data) ? handle(data) : undefined;

const findChat = (gid: unknown): Chat | null | undefined =>
  typeof gid === "string" ? chatsStore.getChat(gid) : undefined;

interface ChangeOptions {
  /** Event for group administrators, emitted before the change. */
  readonly event?: (typeof GroupManagementEvent)[keyof typeof GroupManagementEvent];
  /** The change can affect the number of unread messages. */
  readonly affectsUnread?: boolean;
}

/** Changes a cached chat and returns it. */
const onChange = (
  change: (chat: Chat, data: RawValues) => unknown,
  { event, affectsUnread = false }: ChangeOptions = {},
): SocketHandler<Chat> =>
  onSuccess((data) => {
    if (event) events.emit(event);
    const chat = findChat(data.gid);
    if (!chat) return undefined;
    change(chat, data);
    chatsStore.store(chat);
    if (affectsUnread) chatsStore.announceUnread();
    return chat;
  });

const copy =
  (...names: readonly (keyof Chat & string)[]) =>
  (chat: Chat, data: RawValues): void => {
    for (const name of names) if (data[name] !== undefined) chat.$set(name, data[name]);
  };

/** The server doesn't send the members of large groups. */
const namesMembers = ({ members }: RawValues): boolean =>
  Array.isArray(members) || typeof members === "string";

/**
 * Returns whether a change can be about a group in which the user isn't. Super administrators also
 * change such groups, and get the replies.
 */
const isMaybeForeign = (gid: string): boolean =>
  Boolean(getCurrentUser()?.isSuperAdmin) && chatsStore.peekCacheItem(gid)?.isDeleted !== false;

/** Adds a large group to the user's chats if they are one of its members. */
async function addIfMember(data: RawValues, gid: string): Promise<void> {
  const members = await fetchChatMembersFromRemote(gid);
  if (members.includes(getCurrentUserID() ?? 0)) updateMembers({ ...data, members }, gid);
}

/**
 * Members have joined or left, possibly including the user. Also called for a group into which
 * another one was merged.
 */
const onMembersChange = onSuccess((data) => {
  events.emit(GroupManagementEvent.chatMemberChange);
  const { gid } = data;
  if (typeof gid !== "string") return undefined;
  if (namesMembers(data) || !isMaybeForeign(gid)) return updateMembers(data, gid);
  void addIfMember(data, gid);
  return createChat(data);
});

/** Only members are told who joins, so a group that isn't listed yet was joined by the user. */
const onJoin = onSuccess((data) => {
  events.emit(GroupManagementEvent.chatMemberChange);
  return typeof data.gid === "string" ? updateMembers(data, data.gid) : undefined;
});

function updateMembers(data: RawValues, gid: string): Chat | undefined {
  const userID = getCurrentUserID();
  if (userID === undefined) return undefined;
  const known = chatsStore.peekCacheItem(gid);
  // Returning members have missed the group's changes, so they get its whole record like new ones.
  const held = known?.isDeleted ? undefined : known;
  const chat = held ?? chatsStore.normalizeItem(data);
  const isTold = namesMembers(data);
  const alreadyMerged = held?.mergedChats ?? [];
  if (held) {
    copy("archiveDate", "members", "admins", "mergedChats")(held, data);
  } else {
    // New members haven't missed any messages.
    chat.setLastReadMessageIndex(chat.lastMessageIndex);
  }
  if (!isTold || chat.isMember(userID)) {
    chatsStore.store(chat);
    const added = chat.mergedChats.filter((other) => !alreadyMerged.includes(other));
    for (const other of added) events.emit(EVENT_MERGED_CHAT, other, gid);
  } else if (held) chatsStore.removeChat(gid);
  if (!isTold && chat.members.size > 0) chatsStore.renewMembers(gid);
  chatsStore.announceUnread();
  return chat;
}

/** Stores the complete record of a chat, but keeps the user's own settings. */
function storeRecord(data: RawValues): Chat | undefined {
  const held = typeof data.gid === "string" ? chatsStore.peekCacheItem(data.gid) : undefined;
  const { mute, star, category, lastReadMessageIndex } = held ?? {};
  const own = held && !held.isLocal ? { mute, star, category, lastReadMessageIndex } : {};
  const [chat] = chatsStore.store({ ...data, ...own });
  return chat;
}

const onNewChat = onSuccess((data) => {
  events.emit(GroupManagementEvent.changeOwnership);
  return storeRecord(data);
});

const onNewOwner = onSuccess((data) => {
  events.emit(GroupManagementEvent.changeOwnership);
  const chat = createChat(data);
  const isForeign = namesMembers(data)
    ? !chat.isMember(getCurrentUserID() ?? 0)
    : isMaybeForeign(chat.gid);
  return isForeign ? chat : storeRecord(data);
});

/** Recalled messages have an empty content. */
const isMessage = ({ cgid, content }: RawValues): boolean => Boolean(cgid) && content !== undefined;

const onMessages: SocketHandler<true> = ({ isSuccess, data }) => {
  const records = isSuccess ? toRecords(data, isMessage) : [];
  if (records.length === 0) return undefined;
  chatMessagesStore.store(records, { isNews: true });
  for (const { cgid, user } of records) endChatTyping(String(cgid), Number(user));
  return true;
};

const onCategories = onSuccess(({ gids, category }) => {
  const chats = (Array.isArray(gids) ? gids : []).flatMap((gid) => findChat(gid) ?? []);
  for (const chat of chats) chat.$set("category", category);
  if (chats.length > 0) chatsStore.store(chats);
});

/** Updates the pinned messages of a chat, and notifies the views of these messages. */
const onPins = (changed: "pinned" | "unpinned"): SocketHandler<void> =>
  onSuccess((data) => {
    const chat = findChat(data.cgid);
    if (!chat) return;
    chat.pinnedMessages = toIds(data.allPinned);
    chatsStore.store(chat);
    const messages = chatMessagesStore.getMessages(toIds(data[changed]), chat.gid);
    const held = messages.filter((message) => message !== undefined);
    chatMessagesStore.store(held, { putToDatabase: false });
  });

const onAdmins = onSuccess((data) => {
  events.emit(GroupManagementEvent.setAdmin);
  const chat = findChat(data.gid);
  if (!chat) return;
  chat.setAdmins(toIds(data.admins));
  chatsStore.store(chat);
});

const onChatList: SocketHandler<boolean> = ({ isSuccess, data }) => {
  if (!isSuccess) return false;
  const list = toRecords(data, ({ gid }) => Boolean(gid));
  const takeMessages = (slice: readonly RawValues[]): void =>
    chatMessagesStore.storeListedMessages(
      slice.map(({ lastMessageInfo }) => lastMessageInfo).filter(isRecord),
    );
  chatsStore
    .storeChatsFromRemote(list, takeMessages)
    .catch((error: unknown) => console.error("The list of chats could not be processed.", error));
  return true;
};

const onNotifications: SocketHandler<true> = ({ isSuccess, data }) => {
  if (!isSuccess || !config.system["notification.enable"]) return undefined;
  const user = getCurrentUser();
  const hasBot = user?.isVersionSupport(VersionSupport.tavobot);
  const target = user && hasBot ? getTavobotGid(user.id) : NOTIFICATION_CHAT_GID;
  const records = toRecords(data, ({ cgid }) => Boolean(cgid)).map((record) => {
    const isForBot = !record.cgid || record.cgid === NOTIFICATION_CHAT_GID;
    const cgid = isForBot ? target : record.cgid;
    return { ...record, type: TYPES.notification, cgid };
  });
  if (records.length > 0) chatMessagesStore.store(records, { isNews: true });
  return true;
};

/** Shows the server's reason if it has refused the request. */
const withRefusal =
  <Answer>(
    show: (text: string) => unknown,
    handler: SocketHandler<Answer>,
  ): SocketHandler<Answer> =>
  (message, socket) => {
    if (!message.isSuccess && message.message) show(message.message);
    return handler(message, socket);
  };

export const imServerHandlers: SocketHandlers = {
  chatArchive: onChange(
    (chat, data) => {
      chat.$set("archiveDate", data.archiveDate);
      copy("star", "mute", "hide")(chat, data);
      if (data.freeze !== undefined) chat.$set("freeze", data.freeze);
    },
    { event: GroupManagementEvent.chatArchive, affectsUnread: true },
  ),
  chatRename: withRefusal(
    (text) => showToast(text, { type: "info" }),
    onChange(
      (chat, { name }) => {
        chat.name = String(name ?? "");
      },
      { event: GroupManagementEvent.rename },
    ),
  ),
  chatSetCommitters: onChange(copy("committers")),
  chatSetConfig: onChange(copy("committers", "public", "adminInvite")),
  chatInvite: onMembersChange,
  chatKick: onMembersChange,
  chatLeave: onMembersChange,
  chatJoin: onJoin,
  chatCreate: onNewChat,
  chatChangeOwnership: onNewOwner,
  /** Also returns the members of groups that aren't among the user's chats. */
  chatGetMembers: (message, socket) =>
    onChange(copy("members"))(message, socket) ?? (message.isSuccess ? message.data : undefined),
  messageSend: onMessages,
  messageRetract: onMessages,
  messageUpdate: onMessages,
  chatStar: onChange(copy("star")),
  chatMute: onChange(copy("mute"), { affectsUnread: true }),
  chatHide: onChange(copy("hide")),
  chatFreeze: onChange((chat, { freeze }) => chat.$set("freeze", freeze)),
  chatSetVisibility: onChange(copy("public")),
  chatDismiss: onChange(
    (chat, { dismissDate }) => {
      chat.$set("dismissDate", dismissDate);
      events.emit(EVENT_DISMISSED_CHAT, chat.gid);
      if (isRegisteredCommand("tryDisconnectConference")) {
        executeCommand("tryDisconnectConference", chat.gid).catch(console.warn);
      }
    },
    { affectsUnread: true },
  ),
  chatSetCategory: onCategories,
  chatRenameCategory: onCategories,
  chatDeleteCategory: onCategories,
  chatAddAdmins: onAdmins,
  chatRemoveAdmins: onAdmins,
  chatPinMessages: withRefusal(showAlert, onPins("pinned")),
  chatUnpinMessages: onPins("unpinned"),
  /** The user has read the chat on another device. */
  chatSetLastReadMessageByIndex: onChange(
    (chat, { id }) => chat.setLastReadMessageIndex(Number(id)),
    { affectsUnread: true },
  ),
  chatGetList: onChatList,
  chatSetAvatar: onChange(copy("avatar")),
  chatTyping: onSuccess(({ cgid, typing, user }) => {
    if (typeof cgid === "string") updateChatTyping(cgid, Boolean(typing), Number(user));
  }),
  syncNotifications: onNotifications,
  syncDepts: onSuccess((data) => deptsStore.updateDeptsData(data)),
};
