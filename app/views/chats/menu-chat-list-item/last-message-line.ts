/** Chooses the text for the newest message in the chat list. */
import type { PlainMessage } from "@/core/im/chat-message";
import { isRecord } from "@/utils/is-record";

export type LastMessageLine =
  | { readonly kind: "empty" }
  | { readonly kind: "typing" }
  | { readonly kind: "text"; readonly text: string }
  /** Text of a message by the user. */
  | { readonly kind: "mine"; readonly text: string }
  | { readonly kind: "colleague"; readonly memberID: number; readonly text: string };

export interface LastMessageFacts {
  readonly isTyping: boolean;
  readonly message: PlainMessage | null;
  /** Id of the current announcement. */
  readonly bulletinID?: number | undefined;
  readonly unreadCount: number;
  readonly isGroup: boolean;
  readonly currentUserID: number | undefined;
  readonly summarize: (message: PlainMessage) => string;
  /** Returns the name of a sender who isn't a colleague. */
  readonly nameForeignSender?: (message: PlainMessage) => string | undefined;
}

const EMPTY: LastMessageLine = { kind: "empty" };
const INVITATION = '"type":"conferenceInvite"';

const asText = (value: unknown): string =>
  typeof value === "string" || typeof value === "number" ? String(value) : "";

const writeText = (text: string): LastMessageLine => (text ? { kind: "text", text } : EMPTY);

const isNotice = ({ type, contentType }: PlainMessage): boolean =>
  (type === "notification" || type === "notify") && contentType !== "object";

function describeNotice(message: PlainMessage, { summarize }: LastMessageFacts): LastMessageLine {
  const source = isRecord(message.data) ? message.data : message;
  const sender = isRecord(source.sender) ? source.sender : {};
  const who = asText(sender.realname) || asText(sender.name) || asText(sender.id);
  // Extensions can send notices that have only a text.
  const title = asText(source.title) || summarize(message);
  return writeText(who && title ? `${who}: ${title}` : title);
}

function readSummary(message: PlainMessage, { summarize }: LastMessageFacts): string {
  const { summary, title, content, deleted } = message;
  if (asText(summary)) return asText(summary);
  if (!content && !deleted) return "";
  if (!deleted && content?.includes(INVITATION) && asText(title)) return asText(title);
  return summarize(message);
}

function describeMessage(message: PlainMessage, facts: LastMessageFacts): LastMessageLine {
  const text = readSummary(message, facts);
  if (!text || !facts.isGroup || message.type === "notification") return writeText(text);
  const memberID = Number(message.senderId ?? message.user);
  if (memberID === facts.currentUserID) {
    return message.id === facts.bulletinID ? EMPTY : { kind: "mine", text };
  }
  const foreignName = facts.nameForeignSender?.(message);
  return foreignName ? writeText(`${foreignName}: ${text}`) : { kind: "colleague", memberID, text };
}

export function describeLastMessage(facts: LastMessageFacts): LastMessageLine {
  const { isTyping, message, bulletinID, unreadCount } = facts;
  if (isTyping) return { kind: "typing" };
  if (!message) return EMPTY;
  if (isNotice(message)) return describeNotice(message, facts);
  // Unread announcements are shown on a line of their own.
  if (message.id === bulletinID && unreadCount > 0) return EMPTY;
  return describeMessage(message, facts);
}
