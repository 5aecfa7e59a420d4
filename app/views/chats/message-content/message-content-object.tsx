import { type HTMLAttributes, memo } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import { OBJECT_TYPES } from "@/core/im/chat-message/kinds";
import { isToday } from "@/utils/date-helper";
import { classes } from "@/utils/html-helper";
import { limitName } from "@/utils/string-helper";
import useLang from "@/views/common/use-lang";
import MessageContentConferenceInvite from "./message-content-conference-invite";
import MessageContentUrl from "./message-content-url";

export interface MessageContentObjectProps extends HTMLAttributes<HTMLDivElement> {
  message: ChatMessage;
  /** "auto" only loads link previews automatically on the day on which the link was sent. */
  sleepUrlCard?: boolean | "auto";
}

/** Message with structured content, for example a link or an invitation. */
function MessageContentObject({
  message,
  sleepUrlCard = "auto",
  className,
  ...rest
}: MessageContentObjectProps) {
  // The summary of an invitation is translated.
  useLang();
  const { conferenceNumber, title, type, url } = message.objectContent ?? {};
  if (type === OBJECT_TYPES.url && url) {
    return (
      <MessageContentUrl
        {...rest}
        className={className}
        message={message}
        sleep={sleepUrlCard === "auto" ? !isToday(message.date) : sleepUrlCard}
      />
    );
  }
  const isKnown = type === OBJECT_TYPES.conferenceInvite;
  if (isKnown && conferenceNumber) {
    return (
      <MessageContentConferenceInvite
        {...rest}
        className={className}
        message={message}
        conferenceNumber={String(conferenceNumber)}
        title={title && limitName(String(title))}
      />
    );
  }
  return (
    <div {...rest} className={classes("app-message-content-box", className)}>
      {isKnown
        ? chathistoryAPI.getChatMessageSummaryText(message)
        : `[Unknown Object] ${limitName(message.content ?? "")}`}
    </div>
  );
}

export default memo(MessageContentObject);
