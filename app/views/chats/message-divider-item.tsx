import { type HTMLAttributes, memo } from "react";
import replaceable from "@/components/replaceable";
import type { Lang } from "@/core/lang";
import { createDate, formatDate, isSameWeek, isToday, isYesterday } from "@/utils/date-helper";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import useToday from "@/views/common/use-today";

const DAYS = [
  "week.Sunday",
  "week.Monday",
  "week.Tuesday",
  "week.Wednesday",
  "week.Thursday",
  "week.Friday",
  "week.Saturday",
] as const;

function nameDay(date: number, lang: Lang): string {
  if (isToday(date)) return lang.string("time.today");
  if (isYesterday(date)) return lang.string("time.yesterday");
  const day = DAYS[createDate(date).getDay()];
  return day && isSameWeek(date, Date.now()) ? lang.string(day) : "";
}

const describeDay = (date: number, lang: Lang): string =>
  `${nameDay(date, lang)} ${formatDate(date, "yyyy-M-d")}`.trim();

export interface MessageDividerProps extends HTMLAttributes<HTMLDivElement> {
  date?: number | undefined;
}

function MessageDivider({ date, className, children, ...rest }: MessageDividerProps) {
  const [lang] = useLang();
  useToday();
  return (
    <div {...rest} className={classes("app-message-divider", className)}>
      {date ? describeDay(date, lang) : null}
      {children}
    </div>
  );
}

export default replaceable("views/chats/MessageDivider", memo(MessageDivider));
