import { type HTMLAttributes, memo, useState } from "react";
import replaceable from "@/components/replaceable";
import type { FileData } from "@/core/files/file-data";
import type { ChatMessage } from "@/core/im/chat-message";
import { classes, scrollIntoView } from "@/utils/html-helper";
import FileListItem from "@/views/files/file-list-item";
import useMessageFile from "@/views/files/use-message-file";
import MessageContentMedia from "./message-content-media";

export interface MessageContentFileProps extends HTMLAttributes<HTMLDivElement> {
  message: ChatMessage;
}

const SHOWN_HERE: ReadonlySet<unknown> = new Set(["image", "video", "audio"]);

/** The preview appears above the file, which may be at the top of the view. */
const showPreview = (preview: HTMLElement | null): void => {
  if (preview) scrollIntoView(preview);
};

/** File with an optional preview for pictures, videos and audio. */
function MessageContentFile({ message, className, ...rest }: MessageContentFileProps) {
  const file = useMessageFile(message);
  const [isPreviewed, setPreviewed] = useState(false);
  if (!file) return null;
  const requestPreview = ({ previewType }: FileData): unknown => {
    if (!SHOWN_HERE.has(previewType)) return "default";
    setPreviewed(true);
    return previewType;
  };
  return (
    <>
      {isPreviewed && (
        <div ref={showPreview}>
          <MessageContentMedia message={message} className="app-message-file-preview" />
        </div>
      )}
      <FileListItem
        {...rest}
        className={classes("app-message-content-file -inline-flex", className)}
        file={file}
        canPreview={!isPreviewed}
        onRequestPreview={requestPreview}
      />
    </>
  );
}

export default replaceable("views/chats/MessageContentFile", memo(MessageContentFile));
