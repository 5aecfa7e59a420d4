import { memo, useState } from "react";
import { pressable } from "@/components/pressable";
import type { ChatMessage } from "@/core/im/chat-message";
import { chatsStore } from "@/core/im/chats-store";
import { sendContentToChat } from "@/core/im/im-ui";
import { getCurrentUserID } from "@/core/profile";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import { hasSendBox } from "./chat-sendbox/has-send-box";
import MessageContentRetracted from "./message-content/message-content-retracted";
import type { MessageContentProps } from "./message-content/message-content-rich";
import MessageRibbon from "./message-ribbon";

const canReedit = (message: ChatMessage): boolean =>
  message.canReedit(getCurrentUserID() ?? 0) && hasSendBox(message.cgid);

async function reeditCode(message: ChatMessage): Promise<void> {
  const { showChatCodeDialog } = await import("./chat-send-code-dialog");
  const chat = chatsStore.peekCacheItem(message.cgid);
  if (chat) void showChatCodeDialog(chat, { defaultValue: message.doReedit() });
}

/** What stands in the place of a message that was taken back. Its writer may begin with it anew, once. */
function MessageRetractedItem({
  message,
  className,
  contentConverter: _,
  ...rest
}: MessageContentProps) {
  const [lang] = useLang();
  const [isReedited, setReedited] = useState(false);
  const press = {
    onClick(): void {
      if (!canReedit(message)) return;
      setReedited(true);
      if (message.isCodeContent) {
        reeditCode(message).catch(console.error);
        return;
      }
      const { cgid } = message;
      const options = { type: "text", cgid, clear: false, skipDuplicateText: true } as const;
      sendContentToChat(message.doReedit(), options);
    },
  };
  return (
    <MessageRibbon {...rest} className={classes("center-content", className)}>
      <MessageContentRetracted message={message} />
      {!isReedited && canReedit(message) && (
        <a {...press} {...pressable(press, "button")}>
          {lang.string("chat.message.reedit")}
        </a>
      )}
    </MessageRibbon>
  );
}

export default memo(MessageRetractedItem);
