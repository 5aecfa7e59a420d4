/*
 * Lays out an optional avatar, time and content in a row, followed by the children; other
 * attributes go to the outer element.
 */
import { type HTMLAttributes, memo, type ReactNode } from "react";
import { renderAvatar } from "@/components/avatar";
import { formatDate } from "@/utils/date-helper";
import { classes } from "@/utils/html-helper";

/**
 * The HTML attribute "content" is a string, so it is omitted here to let the prop of the same name
 * take any React node.
 */
export interface MessageRibbonProps extends Omit<HTMLAttributes<HTMLDivElement>, "content"> {
  /** URL, icon name or avatar properties. */
  avatar?: unknown;
  /**
   * In milliseconds or not, 0 counts as no date, and the time is then left out.
   */
  date?: number | undefined;
  dateFormat?: string;
  content?: ReactNode;
}

/** Message without a bubble, for example for events of the chat. */
function MessageRibbon({
  avatar,
  date,
  dateFormat = "hh:mm",
  content,
  className,
  children,
  ...rest
}: MessageRibbonProps) {
  return (
    <div {...rest} className={classes("app-message-ribbon", className)}>
      {renderAvatar(avatar)}
      {date ? <span className="time">{formatDate(date, dateFormat)}</span> : null}
      {content}
      {children}
    </div>
  );
}

export default memo(MessageRibbon);
