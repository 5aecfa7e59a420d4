import { type CSSProperties, type ImgHTMLAttributes, memo, useState } from "react";
import { usePicture } from "@/components/guarded-picture";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";

export interface MessageContentImageBase64Props extends ImgHTMLAttributes<HTMLImageElement> {
  message: ChatMessage;
  /** Styles of the picture. */
  imgHolderProps?: CSSProperties | undefined;
}

/** Small picture that is embedded in the message. */
function MessageContentImageBase64({
  message,
  className,
  imgHolderProps,
  ...rest
}: MessageContentImageBase64Props) {
  const [lang] = useLang();
  const [isBroken, setBroken] = useState(false);
  const { name, content } = message.imageContent ?? {};
  // Only accept embedded data, so that no address is requested.
  const src = content?.startsWith("data:image/") ? content : "data:,";
  const { cgid, id } = message;
  const picture = usePicture(src);
  return (
    <img
      {...rest}
      className={classes("app-message-content-image", className, { broken: isBroken })}
      style={imgHolderProps}
      ref={picture}
      alt={name}
      data-broken={isBroken ? lang.string("file.downloadFailed") : undefined}
      onError={() => setBroken(true)}
      onDoubleClick={() =>
        void chathistoryAPI.preview.showChatMessageImagePreivew(cgid, id, { imageInfo: { src } })
      }
    />
  );
}

export default memo(MessageContentImageBase64);
