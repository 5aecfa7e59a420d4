import type { Chat } from "@/core/im/chat";
import type { ChatMessage } from "@/core/im/chat-message";
import {
  createEmojiChatMessage,
  createTextChatMessage,
} from "@/core/im/im-server/message-builders";
import { createInlineImageMessage } from "@/core/im/im-server/send-message";
import { getAllUserConfig } from "@/core/profile";
import { type Draft, type DraftPart, findOnlyEmoji } from "./draft";

function createMessage(part: DraftPart, chat: Chat): ChatMessage | Promise<ChatMessage> {
  if (part.type === "image") return createInlineImageMessage({ originFile: part.src }, chat);
  const emoji = getAllUserConfig()?.sendHDEmoticon ? findOnlyEmoji(part.text) : undefined;
  return emoji ? createEmojiChatMessage(emoji, chat) : createTextChatMessage(part.text, chat);
}

/** Shows the draft as messages without sending them. */
export async function previewDraft(
  { parts }: Draft,
  chat: Chat,
  onHidden: () => void,
): Promise<void> {
  const messages = await Promise.all(parts.map((part) => createMessage(part, chat)));
  const { showMessagesPreviewDialog } = await import("@/views/chats/messages-preview-dialog");
  showMessagesPreviewDialog(messages, { onHidden });
}
