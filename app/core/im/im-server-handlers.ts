/**
 * What the server tells of chats and messages, as an answer or by itself. A request is over when its
 * handler has run: whoever waited for it finds the result in the stores.
 */
import { showMessager } from "@/components/messager";
import { showAlert } from "@/components/modal";
import config from "@/config";
import { executeCommand, isRegisteredCommand } from "@/core/commander";
import type { RawValues } from "@/core/db/entity";
import { events } from "@/core/events";
import { deptsStore } from "@/core/members/depts-store";
import { getCurrentUser } from "@/core/profile";
import type { SocketHandler, SocketHandlers } from "@/core/server/app-socket";
import { VersionSupport } from "@/core/server/feature-versions";
import { isRecord } from "@/utils/is-record";
import { type Chat, getTavobotGid, NOTIFICATION_CHAT_GID, toIds } from "./chat";
import { TYPES } from "./chat-message";
import { chatMessagesStore } from "./chat-messages-store";
import { chatsStore } from "./chats-store";
import { updateChatTyping } from "./im-chat-typing";
import { EVENT_DISMISSED_CHAT, EVENT_MERGED_CHAT, GroupManagementEvent } from "./im-server/events";

declare module "@/core/commander" {
  interface CommandMap {
    tryDisconnectConference: [gid: string];
  }
}

export { GroupManagementEvent };

/** Several records come as a list or as the values of an object; one may come by itself. */
function toRecords(data: unknown, isOne: (data: RawValues) => boolean): RawValues[] {
  if (Array.isArray(data)) return data.filter(isRecord);
  if (!isRecord(data)) return [];
  return isOne(data) ? [data] : Object.values(data).filter(isRecord);
}

/** Runs for news that arrived whole; failures tell nothing but that. */
const onSuccess =
  (handle: (data: RawValues) => unknown): SocketHandler =>
  ({ isSuccess, data }) =>
    isSuccess && isRecord(data) ? handle(data) : undefined;

const findChat = (gid: unknown): Chat | null | undefined =>
  typeof gid === "string" ? chatsStore.getChat(gid) : undefined;

interface ChangeOptions {
  /** Said to group administrators before the change. */
  readonly event?: (typeof GroupManagementEvent)[keyof typeof GroupManagementEvent];
  /** The change may count among what is unread. */
  readonly affectsUnread?: boolean;
}

/** A change of one chat that is held. It answers the chat. */
const onChange = (
  change: (chat: Chat, data: RawValues) => unknown,
  { event, affectsUnread = false }: ChangeOptions = {},
): SocketHandler =>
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

/** Somebody came or left: perhaps the user. A group that takes over another gets its members, too. */
const onMembersChange = onSuccess((data) => {
  events.emit(GroupManagementEvent.chatMemberChange);
  const userID = getCurrentUser()?.id;
  if (typeof data.gid !== "string" || userID === undefined) return undefined;
  const held = chatsStore.peekCacheItem(data.gid);
  const chat = held ?? chatsStore.normalizeItem(data);
  const alreadyMerged = held?.mergedChats ?? [];
  if (held) {
    held.isDeleted = false;
    copy("archiveDate", "members", "admins", "mergedChats")(held, data);
  } else {
    // Nobody who has just come in has missed anything.
    chat.setLastReadMessageIndex(chat.lastMessageIndex);
  }
  // Of large groups the members aren't told: then it says nothing about the user either.
  const isTold = Array.isArray(data.members) || typeof data.members === "string";
  if (!isTold || chat.isMember(userID)) {
    chatsStore.store(chat);
    const added = chat.mergedChats.filter((gid) => !alreadyMerged.includes(gid));
    for (const gid of added) events.emit(EVENT_MERGED_CHAT, gid, chat.gid);
  } else if (held) chatsStore.removeChat(chat.gid);
  if (!isTold && held && held.members.size > 0) chatsStore.renewMembers(held.gid);
  chatsStore.announceUnread();
  return chat;
});

/** The whole record of a chat; what the user has set here stays. */
const onNewRecord = onSuccess((data) => {
  events.emit(GroupManagementEvent.changeOwnership);
  const held = typeof data.gid === "string" ? chatsStore.peekCacheItem(data.gid) : undefined;
  const { mute, star, category, lastReadMessageIndex } = held ?? {};
  const own = held && !held.isLocal ? { mute, star, category, lastReadMessageIndex } : {};
  const [chat] = chatsStore.store({ ...data, ...own });
  return chat;
});

/** One that was recalled has an empty content. */
const isMessage = ({ cgid, content }: RawValues): boolean => Boolean(cgid) && content !== undefined;

const onMessages: SocketHandler = ({ isSuccess, data }) => {
  const records = isSuccess ? toRecords(data, isMessage) : [];
  if (records.length === 0) return undefined;
  chatMessagesStore.store(records, { isNews: true });
  return true;
};

const onCategories = onSuccess(({ gids, category }) => {
  const chats = (Array.isArray(gids) ? gids : []).flatMap((gid) => findChat(gid) ?? []);
  for (const chat of chats) chat.$set("category", category);
  if (chats.length > 0) chatsStore.store(chats);
});

/** Messages are pinned to their chat or taken off; their views draw them anew. */
const onPins = (changed: "pinned" | "unpinned"): SocketHandler =>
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

const onChatList: SocketHandler = ({ isSuccess, data }) => {
  if (!isSuccess) return false;
  const list = toRecords(data, ({ gid }) => Boolean(gid));
  chatsStore
    .storeChatsFromRemote(list)
    .catch((error: unknown) => console.error("The list of chats could not be taken over.", error));
  chatMessagesStore.storeListedMessages(
    list.map(({ lastMessageInfo }) => lastMessageInfo).filter(isRecord),
  );
  return true;
};

const onNotifications: SocketHandler = ({ isSuccess, data }) => {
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

/** Shows why the server has refused. */
const withRefusal =
  (show: (text: string) => unknown, handler: SocketHandler): SocketHandler =>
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
    (text) => showMessager(text, { type: "info" }),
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
  chatJoin: onMembersChange,
  chatCreate: onNewRecord,
  chatChangeOwnership: onNewRecord,
  chatGetMembers: onChange(copy("members")),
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
        void executeCommand("tryDisconnectConference", chat.gid);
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
  /** The user has read it with another client. */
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
