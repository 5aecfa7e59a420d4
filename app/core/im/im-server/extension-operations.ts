/**
 * Operations on chats for extensions. Chats are identified by their gid. Unknown gids are ignored.
 */

import type { Chat } from "@/core/im/chat";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { type ExtensionAPI, registerExtensionAPI } from "@/utils/extension-runtime";
import { toExtension } from "@/utils/extension-view";
import {
  createChatWithMembers,
  dismissChat,
  inviteMembersToChat,
  joinOrExitChat,
  renameChat,
  toggleChatStar,
  toggleFreezeChat,
  toggleMuteChat,
} from "./chat-operations";
import { sendFileMessage, sendImageMessage } from "./file-messages";
import {
  sendBotCommandMessage,
  sendBroadcastChatMessage,
  sendCodeMessage,
  sendEmojiMessage,
  sendTextMessage,
} from "./send-message";
import { type ShareableContent, shareContentToChats } from "./share-messages";

const API_LEVEL = 4;

function withChat<Answer>(gid: string, run: (chat: Chat) => Answer): Answer | undefined {
  const chat = chatsStore.getChat(gid);
  return chat ? run(chat) : undefined;
}

type Operation = NonNullable<ExtensionAPI["func"]>;

/** For operations whose first argument is the chat. */
const onChat =
  <Args extends readonly unknown[]>(run: (chat: Chat, ...args: Args) => unknown) =>
  (gid: string, ...args: Args): unknown =>
    withChat(gid, (chat) => run(chat, ...args));

/** For operations whose first argument is the content. */
const toChat =
  <Content, Args extends readonly unknown[]>(
    run: (content: Content, chat: Chat, ...args: Args) => unknown,
  ) =>
  (content: Content, gid: string, ...args: Args): unknown =>
    withChat(gid, (chat) => run(content, chat, ...args));

/** Extensions only have proxies of messages, which don't contain all data for a copy. */
function toContent(content: unknown): ShareableContent | undefined {
  if (typeof content === "string") return content;
  const id: unknown = typeof content === "object" && content ? Reflect.get(content, "id") : 0;
  return chatMessagesStore.peekCacheItem(Number(id));
}

const share = (contents: unknown, chat: Chat): unknown =>
  shareContentToChats(
    [contents].flat().flatMap((content) => toContent(content) ?? []),
    chat,
  );

const OPERATIONS: Readonly<Record<string, Operation>> = {
  shareContentToChat: toChat(share),
  sendTextMessage: toChat(sendTextMessage),
  sendCodeMessage: toChat(sendCodeMessage),
  sendEmojiMessage: toChat(sendEmojiMessage),
  sendBotCommandMessage: toChat(sendBotCommandMessage),
  sendImageMessage: toChat(sendImageMessage),
  sendFileMessage: toChat(sendFileMessage),
  sendBroadcastChatMessage: toChat(sendBroadcastChatMessage),
  createGroupChat: (members: readonly number[], name?: string) =>
    createChatWithMembers(members, { name }),
  inviteMembersToChat: onChat(inviteMembersToChat),
  renameChat: onChat(renameChat),
  toggleStarChat: onChat(toggleChatStar),
  toggleMuteChat: onChat(toggleMuteChat),
  toggleFreezeChat: onChat(toggleFreezeChat),
  joinChat: onChat((chat) => joinOrExitChat(chat)),
  exitChat: onChat((chat) => joinOrExitChat(chat, false)),
  dismissChat: onChat(dismissChat),
};

for (const [name, run] of Object.entries(OPERATIONS)) {
  registerExtensionAPI({
    name: `im.${name}`,
    level: API_LEVEL,
    func(...args) {
      return toExtension(this.name, Reflect.apply(run, undefined, args));
    },
  });
}
