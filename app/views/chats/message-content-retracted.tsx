import { type HTMLAttributes, memo } from "react";
import type { ChatMessage } from "@/core/im/chat-message";
import useLang from "@/views/common/use-lang";
import useMemberName from "@/views/common/use-member-name";

export interface MessageContentRetractedProps extends HTMLAttributes<HTMLDivElement> {
  message: ChatMessage;
}

/** Who has taken a message back. */
function MessageContentRetracted({
  message,
  className = "content muted",
  ...rest
}: MessageContentRetractedProps) {
  const [lang] = useLang();
  const sender = Number(message.senderId);
  const deletedBy = Number(message.getDataValue("deletedBy")) || sender;
  const name = useMemberName(deletedBy);
  const key = deletedBy === sender ? "chat.message.retracted" : "chat.message.retracted.byAdmin";
  return (
    <div {...rest} className={className}>
      {lang.format(key, name)}
    </div>
  );
}

export default memo(MessageContentRetracted);
