import { createElement, type HTMLAttributes, memo } from "react";
import { classes } from "@/utils/html-helper";
import useChatName from "./use-chat-name";

export interface ChatNameSpanProps extends HTMLAttributes<HTMLElement> {
  cgid: string;
  /** Render nothing until the name is known. */
  hideOnLoading?: boolean;
  type?: string;
}

function ChatNameSpan({
  cgid,
  className,
  children,
  hideOnLoading = false,
  type = "span",
  ...rest
}: ChatNameSpanProps) {
  const name = useChatName(cgid);
  if (!name && hideOnLoading) return null;
  const holder = "-inline-block loading-holder -relative loading-holder-line";
  const props = { ...rest, className: classes(className, { [holder]: !name }) };
  return createElement(type, props, name, children);
}

export default memo(ChatNameSpan);
