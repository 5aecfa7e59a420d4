/** When a message gets a header of its own, and when a date stands before it. */
import type { ChatMessage } from "@/core/im/chat-message";
import { isSameDay } from "@/utils/date-helper";

const MINUTE = 60_000;

type Sent = Pick<ChatMessage, "date" | "deleted" | "senderId" | "type">;

/** A day's first message, and the first of all. */
export const needsDivider = (
  message: Pick<Sent, "date">,
  previous: Pick<Sent, "date"> | null | undefined,
): boolean => !previous || !isSameDay(message.date, previous.date);

/** Whether a message stands under the header of the one before it. */
export function joinsPrevious(
  message: Omit<Sent, "deleted">,
  previous: Sent | null | undefined,
  longestGapInMinutes: number,
): boolean {
  if (!previous || previous.deleted) return false;
  return (
    previous.senderId === message.senderId &&
    previous.type === message.type &&
    // The other way round where the newest come first.
    Math.abs(message.date - previous.date) <= longestGapInMinutes * MINUTE
  );
}
