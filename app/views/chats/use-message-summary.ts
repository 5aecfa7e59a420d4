import { useEffect, useState } from "react";
import { getChatMessageSummaryText, type MessageFilter } from "@/core/im/chat-message-helper";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import useLang from "@/views/common/use-lang";
import useChatMessageSafe from "./use-chat/use-chat-message-safe";

/** Of a message in memory; an empty text for any other. */
export function getMessageSummaryText(
  messageID: number,
  limitLength?: number,
  formatCallback?: MessageFilter | null,
): string {
  const message = chatMessagesStore.peekCacheItem(messageID);
  return message ? getChatMessageSummaryText(message, limitLength, formatCallback) : "";
}

/** A message in one line, empty until it is known. */
export default function useMessageSummary(
  cgid: string,
  messageID: number,
  limitLength?: number,
  formatCallback?: MessageFilter | null,
): string {
  // Pictures and the like are summed up in the interface's words.
  useLang();
  // Has it loaded when it is missing.
  useChatMessageSafe(messageID, cgid);
  const [, setNotice] = useState(0);
  useEffect(() => {
    const id = chatMessagesStore.subscribe(messageID, () => setNotice((count) => count + 1));
    return () => {
      chatMessagesStore.unsubscribe(id);
    };
  }, [messageID]);
  return getMessageSummaryText(messageID, limitLength, formatCallback);
}
