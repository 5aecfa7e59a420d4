/** Creates the records of chats, including those that aren't in the server's list. */
import config from "@/config";
import type { RawValues } from "@/core/db/entity";
import {
  Chat,
  createOne2OneChatGid,
  getTavobotGid,
  NOTIFICATION_CHAT_GID,
  TYPES,
} from "@/core/im/chat";
import { unsentWords } from "@/core/im/unsent-words";
import { lang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { getCurrentUser, getCurrentUserID } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { VersionSupport } from "@/core/server/feature-versions";

/** Initial time since the last activity, for chats that aren't in the server's list. */
const ADDED_CHAT_AGE = 36 * 3_600_000;

/** Creates the record of a chat and sets its display name. */
export function createChat(data: Chat | RawValues): Chat {
  const chat = data instanceof Chat ? data : new Chat(data);
  chat.draft ??= unsentWords.drafts.getSummary(chat.gid);
  chat.draftTime ||= unsentWords.drafts.getTime(chat.gid);
  if (chat.isOne2One) {
    if (!chat.theOtherMemberID) {
      const me = getCurrentUserID();
      const other = [...chat.members].find((id) => id !== me);
      chat.theOtherMemberID = (chat.isPrivate ? me : other) ?? 0;
    }
    const other = membersStore.peekCacheItem(chat.theOtherMemberID);
    if (other?.isDeleted) chat.isDeleted = true;
    if (!chat.name && !chat.isPrivate && other) chat.name = other.displayName;
  }
  if (!chat.name) nameUnnamed(chat);
  return chat;
}

/**
 * Sets a name in the interface language for a chat without a name. Returns whether it has changed.
 */
export function nameUnnamed(chat: Chat): boolean {
  const name = nameFor(chat);
  if (!name || name === chat.name) return false;
  chat.name = name;
  chat.hasDefaultName = true;
  return true;
}

function nameFor(chat: Chat): string {
  if (chat.isPrivate) {
    return lang.format("chat.privateChat.name", getCurrentUser()?.displayName ?? "");
  }
  if (chat.isOne2One) return "";
  if (chat.isSystem) return lang.string("chat.systemGroup.name");
  if (chat.isRobot) return lang.string("common.notification");
  if (chat.isBot) return lang.string("common.tavobot");
  return lang.format("chat.group.tempName", chat.id);
}

/** Returns the chats that every user has, but that aren't in the server's list. */
export function listAddedChats(user: User): RawValues[] {
  const { id } = user;
  const common = { members: [id], lastActiveTime: Date.now() - ADDED_CHAT_AGE };
  const chats: RawValues[] = [];
  const hasBot = user.isVersionSupport(VersionSupport.tavobot);
  if (config.system["notification.enable"]) {
    // With a bot, notifications are shown in the bot chat.
    const about = { gid: NOTIFICATION_CHAT_GID, type: TYPES.robot, deleted: hasBot };
    chats.push({ ...common, ...about });
  }
  if (user.isVersionSupport(VersionSupport.privateChat)) {
    chats.push({ ...common, gid: createOne2OneChatGid(id, id), type: TYPES.one2one });
  }
  if (hasBot) {
    const imgUrl = `${user.backendURL ?? ""}data/image/tavobot.png`;
    const avatar = { type: "image", data: { imgUrl } };
    chats.push({ ...common, gid: getTavobotGid(id), type: TYPES.bot, avatar });
  }
  return chats;
}
