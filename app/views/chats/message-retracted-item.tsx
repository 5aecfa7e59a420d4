import { memo, use, useState } from "react";
import { pressable } from "@/components/pressable";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import ChatControlsContext from "./chat-controls";
import MessageContentRetracted from "./message-content/message-content-retracted";
import type { MessageContentProps } from "./message-content/message-content-rich";
import MessageRibbon from "./message-ribbon";
import useChatMessageUnread from "./use-chat/use-chat-message-unread";

/** What stands in the place of a message that was taken back. Its writer may begin with it anew, once. */
function MessageRetractedItem({
  message,
  className,
  contentConverter: _,
  ...rest
}: MessageContentProps) {
  const [lang] = useLang();
  const controls = use(ChatControlsContext);
  const [isReedited, setReedited] = useState(false);
  const press = {
    onClick(): void {
      // The time for that may have run out since this was drawn.
      if (!controls?.canReedit(message)) return;
      setReedited(true);
      controls.reedit(message);
    },
  };
  const [, isLastRead] = useChatMessageUnread(message.cgid, message.index);
  return (
    <MessageRibbon
      {...rest}
      className={classes("center-content", className, { "is-last-read": isLastRead })}
    >
      <MessageContentRetracted message={message} />
      {!isReedited && controls?.canReedit(message) && (
        <a {...press} {...pressable(press, "button")}>
          {lang.string("chat.message.reedit")}
        </a>
      )}
    </MessageRibbon>
  );
}

export default memo(MessageRetractedItem);
