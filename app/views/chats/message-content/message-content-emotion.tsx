import { memo } from "react";
import EmojiIcon from "@/components/emoji-icon";
import { classes } from "@/utils/html-helper";
import type { MessageContentProps } from "./message-content-rich";

function MessageContentEmotion({
  message,
  className,
  contentConverter: _,
  ...rest
}: MessageContentProps) {
  const { emotionContent } = message;
  if (!emotionContent) return null;
  return (
    <EmojiIcon
      {...rest}
      className={classes("app-message-content-emotion emoji-hd", className)}
      name={emotionContent.content}
    />
  );
}

export default memo(MessageContentEmotion);
