/*
 * Draws the line that stands in for a recalled message, with a link to edit the text again where
 * the chat's controls allow it. Rendering and clicking both ask the controls, and a click hides
 * the link before it hands the message over. The content converter is taken out of the props so
 * that it isn't passed on to the ribbon.
 */
import { memo, use, useState } from "react";
import { pressable } from "@/components/pressable";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import ChatControlsContext from "./chat-controls";
import MessageContentRetracted from "./message-content/message-content-retracted";
import type { MessageContentProps } from "./message-content/message-content-rich";
import MessageRibbon from "./message-ribbon";
import useChatMessageUnread from "./use-chat/use-chat-message-unread";

/** Replaces a recalled message. The sender can edit the text and send it again, once. */
function MessageRetractedItem({
  message,
  className,
  contentConverter: _,
  ...rest
}: MessageContentProps) {
  const [lang] = useLang();
  const controls = use(ChatControlsContext);
  // Belongs to this mounted item only and is never reset, so the link stays hidden after the first
  // successful click for as long as the item is mounted.
  const [isReedited, setReedited] = useState(false);
  const press = {
    onClick(): void {
      // The time limit may have expired since rendering.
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
