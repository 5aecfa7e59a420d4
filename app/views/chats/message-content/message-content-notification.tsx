import { memo, useCallback } from "react";
import Button from "@/components/button";
import type { ChatMessage } from "@/core/im/chat-message";
import { isNotificationMessage, OBJECT_TYPES } from "@/core/im/chat-message/kinds";
import type {
  NotificationAction,
  NotificationMessage,
} from "@/core/im/chat-message/notification-message";
import { isProjectNotice } from "@/core/im/chat-message/project-notice";
import { CONTENT_MARK } from "@/core/ui/content-mark";
import { classes, escapeHTML } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import MessageContentConferenceInvite from "./message-content-conference-invite";
import MessageContentKanvoNotification from "./message-content-kanvo-notification";
import MessageContentRich, { type MessageContentProps } from "./message-content-rich";

/** Adds the title and subtitle. They are untrusted and must be escaped. */
function addHeadings(html: string, title: string, subtitle: string): string {
  const second = subtitle && subtitle !== title ? `<h5>${escapeHTML(subtitle)}</h5>` : "";
  return `${title ? `<h4>${escapeHTML(title)}</h4>` : ""}${second}${html}`;
}

function NotificationActions({
  url,
  actions,
}: {
  url: string | undefined;
  actions: readonly NotificationAction[];
}) {
  const [lang] = useLang();
  if (!url && actions.length === 0) return null;
  return (
    <div className="actions" {...CONTENT_MARK}>
      {url && (
        <Button
          className="plain small text-primary"
          url={url}
          icon="arrow-right-bold-circle"
          label={lang.string("common.viewDetail")}
        />
      )}
      {actions.map((action, place) => (
        <Button
          key={`${place} ${action.url}`}
          className={classes("plain small", action.type && `text-${action.type}`)}
          url={action.url}
          icon={action.icon}
          label={action.label}
        />
      ))}
    </div>
  );
}

const isInvitation = ({ objectContent }: NotificationMessage): boolean =>
  objectContent?.type === OBJECT_TYPES.conferenceInvite;

/** Returns the number of the meeting to which a notification invites. */
const findConferenceNumber = (about: NotificationMessage): string =>
  isInvitation(about) ? String(about.objectContent?.conferenceNumber ?? "") : "";

/** Notification of an application, with its actions. */
function MessageContentNotification({
  message,
  className,
  contentConverter,
  ...rest
}: MessageContentProps) {
  const about = isNotificationMessage(message) ? message : null;
  const title = about?.title ?? "";
  const subtitle = about?.subtitle ?? "";
  const convert = useCallback(
    (html: string, of: ChatMessage): string =>
      addHeadings(contentConverter ? contentConverter(html, of) : html, title, subtitle),
    [contentConverter, title, subtitle],
  );
  if (about && isProjectNotice(about)) {
    return <MessageContentKanvoNotification {...rest} className={className} message={about} />;
  }
  const number = about && findConferenceNumber(about);
  if (number) {
    return (
      <MessageContentConferenceInvite
        {...rest}
        className={className}
        message={message}
        conferenceNumber={number}
        title={title}
      />
    );
  }
  if (about && isInvitation(about)) {
    return <div className={classes("app-message-content-box", className)}>{about.summaryText}</div>;
  }
  const url = about?.notification.url;
  return (
    <div {...rest} className={classes("app-message-content-notification", className)}>
      <MessageContentRich message={message} contentConverter={convert} />
      <NotificationActions
        url={typeof url === "string" && url ? url : undefined}
        actions={about?.actions ?? []}
      />
    </div>
  );
}

export default memo(MessageContentNotification);
