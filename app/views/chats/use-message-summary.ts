import { useEffect, useState } from "react";
import { getChatMessageSummaryText } from "@/core/im/chat-message-helper";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import type { MessageFilter } from "@/core/im/message-texts";
import useLang from "@/views/common/use-lang";

/** Of a message in memory; an empty text for any other. */
export function getMessageSummaryText(
  messageID: number,
  limitLength?: number,
  formatCallback?: MessageFilter | null,
): string {
  const message = chatMessagesStore.peekCacheItem(messageID);
  return message ? getChatMessageSummaryText(message, limitLength, formatCallback) : "";
}

/** A message in one line, empty until it is known. Keep the callback the same between drawings. */
export default function useMessageSummary(
  cgid: string,
  messageID: number,
  limitLength?: number,
  formatCallback?: MessageFilter | null,
): string {
  // Pictures and the like are summed up in the interface's words.
  useLang();
  const [, setNotice] = useState(0);
  useEffect(() => {
    let isMounted = true;
    const draw = (): void => {
      if (isMounted) setNotice((count) => count + 1);
    };
    const id = chatMessagesStore.subscribe(messageID, draw);
    if (!chatMessagesStore.hasCacheItem(messageID)) {
      chatMessagesStore.asyncGetMessage(cgid, messageID).then(draw, console.warn);
    }
    return () => {
      isMounted = false;
      chatMessagesStore.unsubscribe(id);
    };
  }, [cgid, messageID]);
  return getMessageSummaryText(messageID, limitLength, formatCallback);
}
