/** Parses and formats times. */

export const TIME_DAY = 86_400_000;

export type DateSource = Date | number | string | null | undefined;

const FIRST_MILLISECONDS = 10_000_000_000;

/** The server sends seconds. Larger numbers are milliseconds already. */
export const toMilliseconds = (time: number): number =>
  time < FIRST_MILLISECONDS ? time * 1000 : time;

/** Null, 0 and an empty text give the current time. */
export function createDate(value: DateSource = null): Date {
  if (!value) return new Date();
  if (value instanceof Date) return value;
  const text = typeof value === "string" ? value.trim() : "";
  if (typeof value === "string" && !/^\d+$/.test(text)) return new Date(text);
  return new Date(toMilliseconds(Number(value)));
}

export function isSameYear(a: DateSource, b?: DateSource): boolean {
  return createDate(a).getFullYear() === createDate(b).getFullYear();
}

export function isSameMonth(a: DateSource, b?: DateSource): boolean {
  return isSameYear(a, b) && createDate(a).getMonth() === createDate(b).getMonth();
}

export function isSameDay(a: DateSource, b?: DateSource): boolean {
  return isSameMonth(a, b) && createDate(a).getDate() === createDate(b).getDate();
}

/** Weeks begin on Sunday and are counted in UTC days. */
const weekNumber = (date: Date): number =>
  Math.floor((Math.floor(date.getTime() / TIME_DAY) + 4) / 7);

export const isSameWeek = (a: DateSource, b?: DateSource): boolean =>
  weekNumber(createDate(a)) === weekNumber(createDate(b));

const isDaysFrom = (days: number, value: DateSource, reference: DateSource): boolean =>
  isSameDay(value, new Date(createDate(reference).getTime() + days * TIME_DAY));

export const isToday = (value: DateSource, reference?: DateSource): boolean =>
  isSameDay(value, reference);

export const isYesterday = (value: DateSource, reference?: DateSource): boolean =>
  isDaysFrom(-1, value, reference);

export const isTomorrow = (value: DateSource, reference?: DateSource): boolean =>
  isDaysFrom(1, value, reference);

/** Whether a date is the day before yesterday. */
export const isDBY = (value: DateSource, reference?: DateSource): boolean =>
  isDaysFrom(-2, value, reference);

/** Writes a number with two digits, or three for "SSS". A single letter keeps it as it is. */
function writeNumber(value: number, letters: string): string {
  if (letters.length === 1) return String(value);
  const length = letters.startsWith("SSS") ? 3 : 2;
  return String(value).padStart(length, "0").slice(-length);
}

const writeYear = (year: number, letters: string): string =>
  String(year).padStart(4, "0").slice(-Math.min(letters.length, 4));

const FIELDS: readonly (readonly [RegExp, (date: Date) => number])[] = [
  [/M+/, (date) => date.getMonth() + 1],
  [/d+/, (date) => date.getDate()],
  [/h+/, (date) => date.getHours()],
  [/m+/, (date) => date.getMinutes()],
  [/s+/, (date) => date.getSeconds()],
  [/S+/, (date) => date.getMilliseconds()],
];

/**
 * Formats a date with the letters y, M, d, h, m, s and S (milliseconds). Only the first group of
 * each letter is replaced. Returns an empty text for an invalid date.
 */
export function formatDate(value: DateSource, pattern = "yyyy-MM-dd hh:mm"): string {
  const date = createDate(value);
  if (Number.isNaN(date.getTime())) return "";
  const withYear = pattern.replace(/y+/i, (letters) => writeYear(date.getFullYear(), letters));
  return FIELDS.reduce(
    (text, [letters, read]) => text.replace(letters, (run) => writeNumber(read(date), run)),
    withYear,
  );
}

const SPAN_FORMS = { full: "yyyy-M-d", month: "M-d", day: "d", str: "{0} ~ {1}" };

export type DateSpanForms = Partial<typeof SPAN_FORMS>;

/** Formats a range of days in its shortest form, such as "3-3 ~ 9". */
export function formatDateSpan(from: DateSource, to: DateSource, forms?: DateSpanForms): string {
  const { full, month, day, str } = { ...SPAN_FORMS, ...forms };
  const [start, end] = [createDate(from), createDate(to)];
  const first = formatDate(start, isSameYear(start) ? month : full);
  if (isSameDay(start, end)) return first;
  const form = isSameMonth(start, end) ? day : isSameYear(start, end) ? month : full;
  return str.replace("{0}", () => first).replace("{1}", () => formatDate(end, form));
}

const PERIOD_DAYS = {
  oneWeek: 7,
  oneMonth: 31,
  threeMonth: 93,
  halfYear: 183,
  oneYear: 365,
  twoYear: 730,
};

const daysOf = (table: Readonly<Record<string, number>>, name: string): number | undefined =>
  Object.hasOwn(table, name) ? table[name] : undefined;

/** Returns the start of a named period before now, or 0 for an unknown name. */
export function getTimeBeforeDesc(period: string): number {
  const days = daysOf(PERIOD_DAYS, period);
  return days === undefined ? 0 : Date.now() - days * TIME_DAY;
}

const UNIT_DAYS = {
  minute: 1 / 1440,
  hour: 1 / 24,
  day: 1,
  week: 7,
  month: 30,
  quarter: 90,
  year: 365,
};

/** Adds a number of units to a time, or subtracts it. */
export function calculateTimestamp(
  amount: number,
  unit: string,
  forward = true,
  base = Date.now(),
): number {
  const span = Math.round(amount * (daysOf(UNIT_DAYS, unit) ?? 0) * TIME_DAY);
  return forward ? base + span : base - span;
}

/** Formats a duration as hours, minutes and seconds. */
export function formatTime(duration: number): string {
  const seconds = Math.floor(duration / 1000) % 60;
  const minutes = Math.floor(duration / 60_000) % 60;
  const hours = Math.floor(duration / 3_600_000);
  if (hours > 0) return `${hours}小时${minutes}分${seconds}秒`;
  if (minutes > 0) return `${minutes}分${seconds}秒`;
  return seconds > 0 ? `${seconds}秒` : `${(duration / 1000).toFixed(2)}秒`;
}
