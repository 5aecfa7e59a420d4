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

/** For tables of views, summaries and menus: a new content type doesn't compile without its own. */
export type ByContentType<Value> = Readonly<Record<ContentType, Value>>;

const isContentType = (value: string): value is ContentType => Object.hasOwn(CONTENT_TYPES, value);

/** Nothing for a type that only newer clients know. */
export const findByContentType = <Value>(
  table: ByContentType<Value>,
  contentType: string,
): Value | undefined => (isContentType(contentType) ? table[contentType] : undefined);

export const OBJECT_TYPES = {
  default: "default",
  url: "url",
  conferenceInvite: "conferenceInvite",
} as const;

export const BULLETIN_TYPES = { bulletin: "bulletin", notice: "notice" } as const;
export type BulletinType = keyof typeof BULLETIN_TYPES;

/** Works for records of another window, too, where `instanceof` fails. */
export const isNotificationMessage = (message: ChatMessage): message is NotificationMessage =>
  message.isNotification;
