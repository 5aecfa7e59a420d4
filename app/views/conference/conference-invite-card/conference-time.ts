import dayjs, { type Dayjs } from "dayjs";
import { calculateDuration } from "@/components/utils/calculate-duration";
import type { Conference } from "@/core/conference/conference";
import type { Lang } from "@/core/lang";
import { getMonthForm } from "@/core/lang/dates";
import { formatDate } from "@/utils/date-helper";

export type ConferenceTimes = Pick<Conference, "startTime" | "endTime" | "openedDate">;

function describeStart(start: Dayjs, now: Dayjs, lang: Lang): string {
  if (start.isSame(now, "day"))
    return `${lang.string("common.time.today")} ${start.format("HH:mm")}`;
  const isTomorrow = start.isSame(now.add(1, "day"), "day");
  if (isTomorrow) return `${lang.string("common.time.tomorrow")} ${start.format("HH:mm")}`;
  return formatDate(start.toDate(), `${getMonthForm(lang)} hh:mm`);
}

/**
 * Returns the start of a meeting. For planned ones, also the end, for example "Today 23:30 - 00:45
 * next day".
 */
export function describeConferenceTime(
  { startTime, endTime, openedDate }: ConferenceTimes,
  lang: Lang,
  now: Dayjs = dayjs(),
): string {
  const start = dayjs.unix(startTime ?? openedDate);
  const text = describeStart(start, now, lang);
  if (!endTime) return text;
  const end = dayjs.unix(endTime);
  const morrow = end.isSame(start, "day") ? "" : ` ${lang.string("common.morrow")}`;
  return `${text} - ${end.format("HH:mm")}${morrow} ${calculateDuration(start, end)}`;
}
