import { type CSSProperties, memo, type ReactElement } from "react";
import ErrorBoundary from "@/components/error-boundary";
import { classes } from "@/utils/html-helper";
import MessageContentEmotion from "./message-content-emotion";
import MessageContentRetracted from "./message-content-retracted";
import type { MessageContentProps } from "./message-content-rich";
import MessageContentText from "./message-content-text";

export interface MessageContentDispatcherProps
  extends Pick<MessageContentProps, "message" | "className" | "contentConverter"> {
  /** The style of an embedded picture: quotes show it small. */
  imgHolderProps?: CSSProperties | undefined;
}

/** The order counts: what was taken back says nothing else any more. */
function chooseView({
  message,
  className,
  contentConverter,
}: MessageContentDispatcherProps): ReactElement {
  const shared = { message, className: classes("app-message-content", className) };
  if (message.retracted) return <MessageContentRetracted {...shared} />;
  if (message.isEmotionContent) return <MessageContentEmotion {...shared} />;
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
