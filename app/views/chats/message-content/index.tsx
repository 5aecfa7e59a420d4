import { memo, type ReactElement } from "react";
import ErrorBoundary from "@/components/error-boundary";
import { classes } from "@/utils/html-helper";
import MessageContentCode from "./message-content-code";
import MessageContentEmotion from "./message-content-emotion";
import MessageContentFile from "./message-content-file";
import MessageContentImageBase64 from "./message-content-image-base64";
import MessageContentMedia from "./message-content-media";
import MessageContentNotification from "./message-content-notification";
import MessageContentObject from "./message-content-object";
import MessageContentRetracted from "./message-content-retracted";
import type { MessageContentProps } from "./message-content-rich";
import MessageContentText from "./message-content-text";

export interface MessageContentDispatcherProps
  extends Pick<MessageContentProps, "message" | "className" | "contentConverter"> {
  /** How large a picture may be: quotes show it small. */
  imgHolderProps?: { readonly maxWidth: number; readonly maxHeight: number } | undefined;
}

/** The order counts: what was taken back says nothing else any more. */
function chooseView({
  message,
  className,
  contentConverter,
  imgHolderProps,
}: MessageContentDispatcherProps): ReactElement {
  const shared = { message, className: classes("app-message-content", className) };
  if (message.retracted) return <MessageContentRetracted {...shared} />;
  if (message.isNotification) {
    return <MessageContentNotification {...shared} contentConverter={contentConverter} />;
  }
  if (message.isFileContent) return <MessageContentFile {...shared} />;
  if (message.isEmotionContent) return <MessageContentEmotion {...shared} />;
  if (message.isImageContent) {
    return message.imageContent?.type === "base64" ? (
      <MessageContentImageBase64 {...shared} imgHolderProps={imgHolderProps} />
    ) : (
      <MessageContentMedia {...shared} mediaHolderProps={imgHolderProps} />
    );
  }
  if (message.isObjectContent) return <MessageContentObject {...shared} />;
  if (message.isCodeContent) return <MessageContentCode {...shared} />;
  return <MessageContentText {...shared} contentConverter={contentConverter} />;
}

/** Needed as a component of its own: what fails while choosing is caught as well. */
const ChosenContent = (props: MessageContentDispatcherProps): ReactElement => chooseView(props);

/** What a message holds, each kind in its own view. */
function MessageContent(props: MessageContentDispatcherProps) {
  return (
    <ErrorBoundary>
      <ChosenContent {...props} />
    </ErrorBoundary>
  );
}

export default memo(MessageContent);
