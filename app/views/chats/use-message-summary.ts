import { getChatMessageSummaryText, type MessageFilter } from "@/core/im/chat-message-helper";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import useLang from "@/views/common/use-lang";
import useRecordNotices from "@/views/common/use-record-notices";
import useChatMessageSafe from "./use-chat/use-chat-message-safe";
import useRenderFilter from "./use-render-filter";

/** Returns the summary of a cached message, or an empty text. */
export function getMessageSummaryText(
  messageID: number,
  limitLength?: number,
  formatCallback?: MessageFilter | null,
): string {
  const message = chatMessagesStore.peekCacheItem(messageID);
  return message ? getChatMessageSummaryText(message, limitLength, formatCallback) : "";
}

/** Returns a message's summary in one line. Empty until the message is loaded. */
export default function useMessageSummary(
  cgid: string,
  messageID: number,
  limitLength?: number,
  formatCallback?: MessageFilter | null,
): string {
  // Summaries of pictures and files are translated.
  useLang();
  useRenderFilter();
  // Loads the message if it isn't cached.
  useChatMessageSafe(messageID, cgid);
  useRecordNotices(chatMessagesStore, messageID);
  return getMessageSummaryText(messageID, limitLength, formatCallback);
}
