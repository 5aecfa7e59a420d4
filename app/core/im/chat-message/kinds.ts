/** What kinds of messages there are. */
import type { ChatMessage } from ".";
import type { NotificationMessage } from "./notification-message";

export const TYPES = {
  /** A line of the chat itself, such as that a file was offered. */
  broadcast: "broadcast",
  normal: "normal",
  notification: "notification",
  notify: "notify",
  bulletin: "bulletin",
  botcommand: "botcommand",
} as const;
export type MessageType = keyof typeof TYPES;

export const CONTENT_TYPES = {
  file: "file",
  image: "image",
  /** Markdown. */
  text: "text",
  plain: "plain",
  emotion: "emotion",
  code: "code",
  object: "object",
} as const;
export type ContentType = keyof typeof CONTENT_TYPES;

export const OBJECT_TYPES = {
  default: "default",
  url: "url",
  conferenceInvite: "conferenceInvite",
} as const;

export const BULLETIN_TYPES = { bulletin: "bulletin", notice: "notice" } as const;
export type BulletinType = keyof typeof BULLETIN_TYPES;

/** Also for records of another window, whose classes are others. */
export const isNotificationMessage = (message: ChatMessage): message is NotificationMessage =>
  message.isNotification;
