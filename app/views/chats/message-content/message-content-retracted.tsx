import { type HTMLAttributes, memo } from "react";
import type { ChatMessage } from "@/core/im/chat-message";
import { toNumber } from "@/utils/to-number";
import { findForeignSender } from "@/views/chats/message-header/sender";
import useLang from "@/views/common/use-lang";
import useMemberName from "@/views/common/use-member/use-member-name";

export interface MessageContentRetractedProps extends HTMLAttributes<HTMLDivElement> {
  message: ChatMessage;
}

/** Says who has recalled a message. */
function MessageContentRetracted({
  message,
  className = "content muted",
  ...rest
}: MessageContentRetractedProps) {
  const [lang] = useLang();
  // Applications have no member record.
  const foreign = findForeignSender(message);
  const sender = foreign ? 0 : Number(message.senderId);
  const deletedBy = toNumber(message.getDataValue("deletedBy")) || sender;
  const memberName = useMemberName(deletedBy);
  const isBySender = deletedBy === sender;
  const name = isBySender && foreign ? foreign.name : memberName;
  const key = isBySender ? "chat.message.retracted" : "chat.message.retracted.byAdmin";
  return (
    <div {...rest} className={className}>
      {lang.format(key, name)}
    </div>
  );
}

export default memo(MessageContentRetracted);
