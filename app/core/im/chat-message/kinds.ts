/** Types of messages. */
import type { ChatMessage } from ".";
import type { NotificationMessage } from "./notification-message";

export const TYPES = {
  /** Status message of the chat, for example about an offered file. */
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

/** Table with one entry for each content type. The type check reports missing entries. */
export type ByContentType<Value> = Readonly<Record<ContentType, Value>>;

const isContentType = (value: string): value is ContentType => Object.hasOwn(CONTENT_TYPES, value);

/** Returns undefined for types that only newer clients know. */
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
