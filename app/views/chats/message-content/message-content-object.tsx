import { type HTMLAttributes, memo } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import { OBJECT_TYPES } from "@/core/im/chat-message/kinds";
import { isToday } from "@/utils/date-helper";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import MessageContentConferenceInvite from "./message-content-conference-invite";
import MessageContentUrl from "./message-content-url";

export interface MessageContentObjectProps extends HTMLAttributes<HTMLDivElement> {
  message: ChatMessage;
  /** "auto" loads the cards of links by itself only on the day they were sent. */
  sleepUrlCard?: boolean | "auto";
}

/** A link, an invitation or whatever else a program has sent. */
function MessageContentObject({
  message,
  sleepUrlCard = "auto",
  className,
  ...rest
}: MessageContentObjectProps) {
  // An invitation is summed up in the interface's words.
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
        title={title && String(title)}
      />
    );
  }
  return (
    <div {...rest} className={classes("app-message-content-box", className)}>
      {isKnown
        ? chathistoryAPI.getChatMessageSummaryText(message)
        : `[Unknown Object] ${message.content ?? ""}`}
    </div>
  );
}

export default memo(MessageContentObject);
