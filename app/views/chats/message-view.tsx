/*
 * Shows a single message outside its list, given either as a record or as an id. A record is drawn
 * at once, while an id is first looked up in the message store behind a spinner.
 */
import { memo, useEffect, useState } from "react";
import Spinner from "@/components/spinner";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import useLang from "@/views/common/use-lang";
import MessageListItem, { type MessageListItemProps } from "./message-list-item";

export interface MessageViewProps extends Omit<MessageListItemProps, "message"> {
  /** The message or its id. */
  message: ChatMessage | number;
  cgid?: string;
}

function MessageView({ message, cgid = "", ...rest }: MessageViewProps) {
  const [lang] = useLang();
  const [found, setFound] = useState<ChatMessage | null>(null);
  const id = typeof message === "number" ? message : null;
  useEffect(() => {
    if (id === null) return undefined;
    // The cleanup clears this flag when the id or chat changes or the view is removed, so a late
    // answer to an earlier request can't replace the current message.
    let isWanted = true;
    chathistoryAPI.chatMessagesStore.asyncGetMessage(cgid, id).then((answer) => {
      if (isWanted && answer) setFound(answer);
    }, console.warn);
    return () => {
      isWanted = false;
    };
  }, [id, cgid]);
  // When the id changes from 5 to 8, found still holds 5 on the next render. Comparing the ids
  // shows the spinner instead of the old message until 8 arrives. If the store has no answer, the
  // spinner stays.
  const shown = typeof message === "number" ? (found?.id === message ? found : null) : message;
  if (!shown) return <Spinner label={lang.string("common.loading")} />;
  // The caller's props can override the defaults above them, but not the message, which comes
  // last.
  return (
    <MessageListItem
      ignoreStatus
      showDateDivider={false}
      headDateFormat="yyyy-MM-dd hh:mm"
      {...rest}
      message={shown}
    />
  );
}

export default memo(MessageView);
