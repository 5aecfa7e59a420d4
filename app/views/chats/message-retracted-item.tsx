import { memo, useState } from "react";
import { pressable } from "@/components/pressable";
import { executeCommand, isRegisteredCommand } from "@/core/commander";
import { sendContentToChat } from "@/core/im/im-ui";
import { getCurrentUserID } from "@/core/profile";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import MessageContentRetracted from "./message-content-retracted";
import type { MessageContentProps } from "./message-content-rich";
import MessageRibbon from "./message-ribbon";

const CODE_DIALOG = "showChatSendCodeDialog";

/** What stands in the place of a message that was taken back. */
function MessageRetractedItem({
  message,
  className,
  contentConverter: _,
  ...rest
}: MessageContentProps) {
  const [lang] = useLang();
  const [isReedited, setReedited] = useState(false);
  const isPossible = (): boolean =>
    message.canReedit(getCurrentUserID() ?? 0) &&
    (!message.isCodeContent || isRegisteredCommand(CODE_DIALOG));
  const reedit = (): void => {
    if (!isPossible()) return;
    setReedited(true);
    const { cgid, isCodeContent } = message;
    const text = message.doReedit();
    if (isCodeContent) {
      void executeCommand(CODE_DIALOG, cgid, { defaultValue: text });
    } else {
      sendContentToChat(text, { type: "text", cgid, clear: false, skipDuplicateText: true });
    }
  };
  const press = { onClick: reedit };
  return (
    <MessageRibbon {...rest} className={classes("center-content", className)}>
      <MessageContentRetracted message={message} />
      {!isReedited && isPossible() && (
        <a {...press} {...pressable(press, "button")}>
          {lang.string("chat.message.reedit")}
        </a>
      )}
    </MessageRibbon>
  );
}

export default memo(MessageRetractedItem);
