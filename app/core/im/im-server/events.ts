/** Events about chats. */
import { type EventSubscriptionId, events } from "@/core/events";
import type { Chat } from "@/core/im/chat";
import type { ChatMessage } from "@/core/im/chat-message";

export type ChatAction = "join" | "dismiss" | "hide" | "freeze";

export const EVENT_SEND_MESSAGE = "im.server.message.send";
export const EVENT_RECEIVE_MESSAGE = "im.server.message.receive";
export const EVENT_CHAT_ACTION = "im.server.chat.action";
export const EVENT_DISMISSED_CHAT = "im.chats.dismissedChat";
export const EVENT_MERGED_CHAT = "im.chats.mergedChat";

/** Names of the events that notify group administrators of changes. */
export const GroupManagementEvent = {
  rename: "group.management.rename",
  chatMemberChange: "group.management.chatMemberChange",
  changeOwnership: "group.management.changeOwnership",
  setAdmin: "group.management.setAdmin",
  groupMerge: "group.management.groupMerge",
  chatArchive: "group.management.chatArchive",
} as const;

declare module "@/core/events" {
  interface EventMap {
    "im.server.message.send": [messages: readonly ChatMessage[], chat: Chat];
    "im.server.chat.action": [chat: Chat, action: ChatAction, value?: boolean];
    "im.chats.dismissedChat": [gid: string];
    "im.chats.mergedChat": [gid: string, into: string];
    "group.management.rename": [];
    "group.management.chatMemberChange": [];
    "group.management.changeOwnership": [];
    "group.management.setAdmin": [];
    "group.management.groupMerge": [];
    "group.management.chatArchive": [];
  }
}

/** The listener is called before the messages are sent to the server. */
export const onSendChatMessages = (
  listener: (messages: readonly ChatMessage[], chat: Chat) => unknown,
): EventSubscriptionId => events.on(EVENT_SEND_MESSAGE, listener);

export const onChatActionChanged = (
  listener: (chat: Chat, action: ChatAction, value?: boolean) => unknown,
): EventSubscriptionId => events.on(EVENT_CHAT_ACTION, listener);
