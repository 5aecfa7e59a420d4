/*
 * Renders the summary text of a message in an element of the caller's choice, between an optional
 * prefix and the children.
 */
import { createElement, type HTMLAttributes, memo, type ReactNode } from "react";
import type { MessageFilter } from "@/core/im/chat-message-helper";
import useMessageSummary from "./use-message-summary";

export interface MessageSummarySpanProps extends Omit<HTMLAttributes<HTMLElement>, "prefix"> {
  messageID: number;
  cgid: string;
  limitLength?: number;
  prefix?: ReactNode;
  formatCallback?: MessageFilter;
  type?: string;
  href?: string;
}

/** Summary of a message in one line. Renders nothing until the message is loaded. */
function MessageSummarySpan({
  messageID,
  cgid,
  limitLength = 200,
  prefix,
  children,
  formatCallback,
  type = "span",
  ...rest
}: MessageSummarySpanProps) {
  const summary = useMessageSummary(cgid, messageID, limitLength, formatCallback);
  // An empty summary also ends here, so the prefix and children never appear alone.
  if (!summary) return null;
  // The other props follow the title, so a caller's own title replaces the summary as the tooltip.
  // An href reaches the element this way too, which suits a type of "a".
  return createElement(type, { title: summary, ...rest }, prefix, summary, children);
}

export default memo(MessageSummarySpan);
