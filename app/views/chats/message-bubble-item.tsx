import { type HTMLAttributes, type MouseEvent, memo, use } from "react";
import Checkbox from "@/components/checkbox";
import Icon from "@/components/icon";
import config from "@/config";
import type { ChatMessage } from "@/core/im/chat-message";
import { formatDate } from "@/utils/date-helper";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import ChatControlsContext from "./chat-controls";
import MessageContent from "./message-content";
import type { MessageContentProps } from "./message-content/message-content-rich";
import MessageHeader from "./message-header";
import { joinsPrevious } from "./message-list-item/flow";
import MessageReplied from "./message-replied";
import MessageStatus from "./message-status";
import { useIsChosen } from "./selection-context";
import { useChatMessageMarks } from "./use-chat/use-chat-message-unread";

export interface MessageBubbleProps {
  /** "auto" hides the header if the previous message has the same sender and is recent. */
  hideHeader?: boolean | "auto";
  avatarSize?: number;
  /** Hide the sending state, for drafts and messages outside their chat. */
  ignoreStatus?: boolean;
  hideActions?: boolean;
  headDateFormat?: string;
  contentConverter?: MessageContentProps["contentConverter"];
  /** Messages can be selected. Only for lists outside a chat view, for example of extensions. */
  selection?: boolean;
  /** Ids of the selected messages. */
  chosen?: ReadonlySet<number> | undefined;
  onClickMultiSelection?: ((messageID: number) => unknown) | undefined;
}

export interface MessageBubbleItemProps extends MessageBubbleProps, HTMLAttributes<HTMLDivElement> {
  message: ChatMessage;
  prevMessage?: ChatMessage | null | undefined;
  showedDivider?: boolean;
  showReplied?: boolean;
}

interface BubbleProps extends HTMLAttributes<HTMLDivElement> {
  message: ChatMessage;
  /** Null if the chat view determines whether the message is selected. */
  isChosen: boolean | null;
}

/**
 * Bubble of a message. While messages are being selected, it is a checkbox, except for unsent ones.
 */
function Bubble({ message, isChosen: given, ...rest }: BubbleProps) {
  const isChosenInChat = useIsChosen(message.id);
  const isChosen = given ?? isChosenInChat;
  const isOffered = isChosen !== null && !message.isInLocal;
  return (
    <>
      {isOffered && (
        <span className="checkbox-container" inert>
          <Checkbox checked={isChosen} />
        </span>
      )}
      <div
        {...rest}
        data-id={message.id}
        {...(isOffered && { role: "checkbox", "aria-checked": isChosen })}
      />
    </>
  );
}

/** A message with its header, quoted message and status. */
function MessageBubbleItem({
  message,
  prevMessage,
  className,
  hideHeader = "auto",
  showedDivider = false,
  showReplied = true,
  avatarSize,
  ignoreStatus = false,
  hideActions = false,
  headDateFormat = "hh:mm",
  contentConverter,
  selection = false,
  chosen,
  onClickMultiSelection,
  ...rest
}: MessageBubbleItemProps) {
  const [lang] = useLang();
  const controls = use(ChatControlsContext);
  const { id, cgid, index, replyTo } = message;
  const [isUnread, isLastRead, isPinned] = useChatMessageMarks(cgid, index, id);
  const isJoined =
    hideHeader === "auto"
      ? !showedDivider && joinsPrevious(message, prevMessage, config.ui["message.interval.minute"])
      : hideHeader;
  const hasReply = showReplied && Boolean(replyTo);
  const { bulletin } = message;
  const choose = (event: MouseEvent): void => {
    event.preventDefault();
    event.stopPropagation();
    onClickMultiSelection?.(id);
  };
  return (
    <div
      id={`message-${id}`}
      {...rest}
      {...(selection && !message.isInLocal && { onClickCapture: choose })}
      className={classes("app-message-bubble-item", className, {
        "has-header": !isJoined,
        "is-unread": isUnread,
        "is-last-read": isLastRead,
        "is-pinned": isPinned,
        "has-reply": hasReply,
      })}
    >
      {!isJoined && (
        <MessageHeader
          message={message}
          {...(avatarSize !== undefined && { avatarSize })}
          staticUI={hideActions}
          dateFormat={headDateFormat}
        />
      )}
      <div className="app-message-body">
        <Bubble
          message={message}
          isChosen={selection ? (chosen?.has(id) ?? false) : null}
          className={classes("app-message-bubble", {
            "is-transparent": message.isEmotionContent && !hasReply,
          })}
        >
          {hasReply && replyTo !== undefined && (
            <MessageReplied replyTo={replyTo} cgid={cgid} contentConverter={contentConverter} />
          )}
          {bulletin && (
            <span className="app-message-bulletin-label label accent">
              {lang.string(`chat.message.bulletin.type.${bulletin.type}`)}
            </span>
          )}
          <MessageContent message={message} contentConverter={contentConverter} />
          {isPinned && <Icon name="pin" size={12} className="app-message-pinned-badge" />}
          <span className="app-message-hint">
            {formatDate(message.date, "yyyy-MM-dd hh:mm:ss")}
            {isPinned && `, ${lang.string("chat.message.pinned")}`}
          </span>
        </Bubble>
        {controls && !ignoreStatus && message.isInLocal && (
          <MessageStatus
            isSending={message.isSending}
            isSendFailed={message.isSendFailed}
            handleResendBtnClick={() => controls.resend(message)}
            handleDeleteBtnClick={() => controls.deleteUnsent(message)}
          />
        )}
      </div>
    </div>
  );
}

export default memo(MessageBubbleItem);
