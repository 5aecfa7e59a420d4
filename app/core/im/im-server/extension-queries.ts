/**
 * Queries and subscriptions of chats for extensions. They return proxies instead of the records.
 */

import { subscribeUnreadMessagesChange } from "@/core/im/chat-message-notice";
import {
  type ChatMessagesListItem,
  chatMessagesListStore,
} from "@/core/im/chat-messages-list-store";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import type { ChannelSubscriptionId } from "@/utils/event-channel";
import { type ExtensionAPI, registerExtensionAPI } from "@/utils/extension-runtime";

const API_LEVEL = 3;

type MaybeRecord = { readonly proxy: object } | null | undefined;
type Listener = (changed: unknown) => unknown;

const viewOf = (record: MaybeRecord): object | null | undefined => record?.proxy;
const viewsOf = (records: readonly MaybeRecord[]) => records.map(viewOf);

const QUERIES: Readonly<Record<string, NonNullable<ExtensionAPI["func"]>>> = {
  getChats: (gids: readonly string[]) => viewsOf(chatsStore.getChats(gids)),
  queryChats: (test: (chat: object, gid: string) => unknown) =>
    viewsOf(chatsStore.queryChats((chat, gid) => test(chat.proxy, gid))),
  fetchPublicChats: async () => viewsOf(await chatsStore.fetchPublicChats()),
  getChat: (gid: string) => viewOf(chatsStore.getChat(gid)),
  subscribeChats: (gids: string | readonly string[], listener: Listener) =>
    typeof gids === "string"
      ? chatsStore.subscribe(gids, (chat) => listener(viewOf(chat)))
      : chatsStore.subscribe(gids, (chats) => listener(viewsOf(chats))),
  subscribeAnyChats: (listener: Listener) =>
    chatsStore.subscribeAny((chats) => listener(viewsOf(chats))),
  unsubscribeChats: (id: ChannelSubscriptionId) => chatsStore.unsubscribe(id),
  subscribeNoticeChange: (listener: (total: number) => unknown) =>
    subscribeUnreadMessagesChange(listener),

  getMessage: (id: number) => viewOf(chatMessagesStore.getMessage(id)),
  getMessages: (ids: readonly number[], cgid?: string) =>
    viewsOf(chatMessagesStore.getMessages(ids, cgid)),
  subscribeMessages: (ids: number | readonly number[], listener: Listener) =>
    typeof ids === "number"
      ? chatMessagesStore.subscribe(ids, (message) => listener(viewOf(message)))
      : chatMessagesStore.subscribe(ids, (messages) => listener(viewsOf(messages))),
  subscribeAnyMessages: (listener: Listener) =>
    chatMessagesStore.subscribeAny((messages) => listener(viewsOf(messages))),
  unsubscribeMessages: (id: ChannelSubscriptionId) => chatMessagesStore.unsubscribe(id),

  // Copies, because code often reverses a list where it stands.
  getChatMessageList: (cgid: string) => structuredClone(chatMessagesListStore.getList(cgid)),
  subscribeChatMessageList: (cgid: string, listener: (item: ChatMessagesListItem) => unknown) =>
    chatMessagesListStore.subscribe(cgid, (item) => listener(structuredClone(item))),
  subscribeAnyChatMessageList: (listener: (items: readonly ChatMessagesListItem[]) => unknown) =>
    chatMessagesListStore.subscribeAny((items) => listener(structuredClone(items))),
  unsubscribeChatMessageList: (id: ChannelSubscriptionId) => chatMessagesListStore.unsubscribe(id),
};

for (const [name, func] of Object.entries(QUERIES)) {
  registerExtensionAPI({ name: `im.${name}`, level: API_LEVEL, func });
}
