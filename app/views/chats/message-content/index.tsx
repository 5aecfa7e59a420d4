import { memo, type ReactElement } from "react";
import ErrorBoundary from "@/components/error-boundary";
import type { ChatMessage } from "@/core/im/chat-message";
import { type ByContentType, findByContentType } from "@/core/im/chat-message/kinds";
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
  /** Maximum size of pictures, for example in quotes. */
  imgHolderProps?: { readonly maxWidth: number; readonly maxHeight: number } | undefined;
}

type DrawContent = (
  shared: { readonly message: ChatMessage; readonly className: string },
  props: MessageContentDispatcherProps,
) => ReactElement;

const drawText: DrawContent = (shared, { contentConverter }) => (
  <MessageContentText {...shared} contentConverter={contentConverter} />
);
const drawEmotion: DrawContent = (shared) => <MessageContentEmotion {...shared} />;

const drawImage: DrawContent = (shared, props) => {
  const { message, imgHolderProps } = props;
  if (message.isEmotionContent) return drawEmotion(shared, props);
  return message.imageContent?.type === "base64" ? (
    <MessageContentImageBase64 {...shared} imgHolderProps={imgHolderProps} />
  ) : (
    <MessageContentMedia {...shared} mediaHolderProps={imgHolderProps} />
  );
};

const VIEWS: ByContentType<DrawContent> = {
  text: drawText,
  plain: drawText,
  emotion: drawEmotion,
  image: drawImage,
  file: (shared) => <MessageContentFile {...shared} />,
  code: (shared) => <MessageContentCode {...shared} />,
  object: (shared) => <MessageContentObject {...shared} />,
};

/**
 * Returns the view for a message. Recalled messages and notifications have one view for all content
 * types.
 */
function chooseView(props: MessageContentDispatcherProps): ReactElement {
  const { message, className, contentConverter } = props;
  const shared = { message, className: classes("app-message-content", className) };
  if (message.retracted) return <MessageContentRetracted {...shared} />;
  if (message.isNotification) {
    return <MessageContentNotification {...shared} contentConverter={contentConverter} />;
  }
  const draw = findByContentType(VIEWS, message.contentType) ?? drawText;
  return draw(shared, props);
}

/** A component of its own, so that the error boundary also catches errors of `chooseView`. */
const ChosenContent = (props: MessageContentDispatcherProps): ReactElement => chooseView(props);

/** Content of a message, in the view for its type. */
function MessageContent(props: MessageContentDispatcherProps) {
  return (
    <ErrorBoundary>
      <ChosenContent {...props} />
    </ErrorBoundary>
  );
}

export default memo(MessageContent);
