/** Rules for headers and date dividers in the message list. */
import type { ChatMessage } from "@/core/im/chat-message";
import { isSameDay } from "@/utils/date-helper";

const MINUTE = 60_000;

type Sent = Pick<ChatMessage, "date" | "deleted" | "senderId" | "type">;

/** Returns whether a message is the first of its day or of the list. */
export const needsDivider = (
  message: Pick<Sent, "date">,
  previous: Pick<Sent, "date"> | null | undefined,
): boolean => !previous || !isSameDay(message.date, previous.date);

/** Returns whether a message is shown under the header of the previous one. */
export function joinsPrevious(
  message: Omit<Sent, "deleted">,
  previous: Sent | null | undefined,
  longestGapInMinutes: number,
): boolean {
  if (!previous || previous.deleted) return false;
  return (
    previous.senderId === message.senderId &&
    previous.type === message.type &&
    // The difference is negative in lists that show the newest first.
    Math.abs(message.date - previous.date) <= longestGapInMinutes * MINUTE
  );
}
