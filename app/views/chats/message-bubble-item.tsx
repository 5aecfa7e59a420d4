import { type HTMLAttributes, memo, use } from "react";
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
import type { SelectionState } from "./selection-context";
import { useChatMessageMarks } from "./use-chat/use-chat-message-unread";

export interface MessageBubbleProps extends Partial<SelectionState> {
  /** "auto" joins a message to the one before it where that is clear. */
  hideHeader?: boolean | "auto";
  avatarSize?: number;
  /** Nothing about sending: for drafts and for messages shown elsewhere. */
  ignoreStatus?: boolean;
  hideActions?: boolean;
  headDateFormat?: string;
  contentConverter?: MessageContentProps["contentConverter"];
}

export interface MessageBubbleItemProps extends MessageBubbleProps, HTMLAttributes<HTMLDivElement> {
  message: ChatMessage;
  prevMessage?: ChatMessage | null | undefined;
  showedDivider?: boolean;
  showReplied?: boolean;
}

const NOBODY: ReadonlySet<number> = new Set();

/** One message as people see it, with its header where it needs one. */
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
  chosen = NOBODY,
  startMultiSelection: _,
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
  const choose = selection ? () => onClickMultiSelection?.(id) : undefined;
  return (
    <div
      id={`message-${id}`}
      {...rest}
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
        {selection && (
          <div className="checkbox-container">
            <Checkbox checked={chosen.has(id)} onChange={choose} />
          </div>
        )}
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the check box beside it does the same from the keyboard */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: see above */}
        <div
          className={classes("app-message-bubble", {
            "is-transparent": message.isEmotionContent && !hasReply,
          })}
          data-id={id}
          onClick={choose}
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
        </div>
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
