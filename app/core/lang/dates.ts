/** Formats dates relative to another one. */
import { createDate, formatDate, isSameDay, isSameYear } from "@/utils/date-helper";
import type { LangHelper } from "@/utils/lang-helper";

/** All values that `createDate` accepts. */
export type DateLike = Parameters<typeof createDate>[0];

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
/** About 38 years. Dates further in the future have a smaller unit than milliseconds. */
const FURTHEST_FUTURE = 20_000_000 * MINUTE;

export function describeDate(
  lang: LangHelper,
  dateLike: DateLike,
  referenceLike: DateLike,
): string {
  const date = createDate(dateLike);
  const reference = createDate(referenceLike);
  const age = reference.getTime() - date.getTime();
  if (age < -FURTHEST_FUTURE) {
    console.warn("Cannot describe such date: ", dateLike);
    return describeDate(lang, new Date(date.getTime() / 1000), reference);
  }
  if (age < 2 * MINUTE) return lang.string("time.justNow");
  if (age < 60 * MINUTE) return lang.format("time.minuteAgo", Math.floor(age / MINUTE));
  if (isSameDay(date, reference)) return formatDate(date, "hh:mm");
  const daysBefore = (days: number) => new Date(reference.getTime() - days * DAY);
  if (isSameDay(date, daysBefore(1))) return lang.string("time.yesterday");
  const dayBeforeYesterday = lang.string("time.dby");
  if (dayBeforeYesterday && isSameDay(date, daysBefore(2))) return dayBeforeYesterday;
  const isNear = isSameYear(date, reference) || age <= 31 * DAY;
  return formatDate(date, lang.string(isNear ? "time.format.month" : "time.format.yearMonth"));
}

/** Returns "MM-dd", but "d/M" in Vietnamese, where "01-05" would be the first of May. */
export function getMonthForm(lang: Pick<LangHelper, "string">): string {
  const form = lang.string("time.format.month", "");
  return form.startsWith("d") ? form : "MM-dd";
}

export function shortenDate(lang: LangHelper, dateLike: DateLike, referenceLike: DateLike): string {
  const date = createDate(dateLike);
  const reference = createDate(referenceLike);
  const time = formatDate(date, "hh:mm");
  if (isSameDay(date, reference)) return time;
  if (isSameDay(date, new Date(reference.getTime() - DAY))) {
    return `${lang.string("time.yesterday")} ${time}`;
  }
  const form = isSameYear(date, reference) ? getMonthForm(lang) : "yyyy-MM-dd";
  return `${formatDate(date, form)} ${time}`;
}
