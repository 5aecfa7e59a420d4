/*
 * Turns a notification into the text of an ordinary message. Project notices and plain-text
 * notifications become plain lines, and the rest becomes Markdown with bold headings. Each path
 * gathers its parts and lets join drop the blank ones, so absent fields leave no empty lines.
 */
import { CONTENT_TYPES } from ".";
import type { NotificationMessage } from "./notification-message";
import { isProjectNotice, readProjectNotice } from "./project-notice";

export interface TextContent {
  readonly contentType: typeof CONTENT_TYPES.text | typeof CONTENT_TYPES.plain;
  readonly content: string;
}

/** Characters with a meaning inside a line. */
const MARKDOWN_CHARACTERS = /[\\`*_[\]<>~&@]/g;

/**
 * Line breaks inside the heading become spaces, so the bold text stays on one line.
 */
const toBold = (heading: string): string =>
  `**${heading.trim().replace(/\s+/g, " ").replace(MARKDOWN_CHARACTERS, "\\$&")}**`;

const join = (parts: readonly unknown[], separator: string): string =>
  parts.filter((part) => typeof part === "string" && part.trim() !== "").join(separator);

function readProjectText(message: NotificationMessage): string {
  const { title, place, items, url } = readProjectNotice(message);
  // With a single item, the url of the notice takes the place of the item's own; with several,
  // each keeps its own.
  const lines = items.flatMap((item) => [
    join([item.id, item.name], " "),
    items.length === 1 && url ? url : item.url,
  ]);
  return join([title, place, ...lines], "\n");
}

/** Returns what a notification shows, as the content of an ordinary message. */
export function readNotificationText(message: NotificationMessage): TextContent {
  const { title, subtitle, content, objectContent } = message;
  const { url } = message.notification;
  if (isProjectNotice(message)) {
    return { contentType: CONTENT_TYPES.plain, content: readProjectText(message) };
  }
  const headings = [title, ...(subtitle === title ? [] : [subtitle])];
  if (message.isPlainTextContent) {
    return { contentType: CONTENT_TYPES.plain, content: join([...headings, content, url], "\n") };
  }
  const text = message.isTextContent ? content : objectContent?.conferenceNumber;
  // Blank headings must go before toBold, whose asterisks would make them look filled to join.
  const parts = [...headings.filter((heading) => heading.trim()).map(toBold), text, url];
  return { contentType: CONTENT_TYPES.text, content: join(parts, "\n\n") };
}
