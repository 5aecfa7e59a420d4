import dayjs, { type Dayjs } from "dayjs";

export interface MeetingTimes {
  readonly startTime: string;
  readonly endTime: string;
}

const FORMAT = "YYYY-MM-DD HH:mm:00";
const DEFAULT_MINUTES = 30;

/** Returns the times in the format of the server: local time without a time zone. */
export const writeTimes = (start: Dayjs, minutes: number): MeetingTimes => ({
  startTime: start.locale("en").format(FORMAT),
  endTime: start.add(minutes, "minute").locale("en").format(FORMAT),
});

export interface PlannedTimes {
  readonly startTime?: number | undefined;
  readonly endTime?: number | undefined;
}

/** Returns the initial times of the form. */
export function readTimes({ startTime, endTime }: PlannedTimes = {}, now = dayjs()) {
  const start = startTime ? dayjs.unix(startTime) : now.add(DEFAULT_MINUTES, "minute");
  const minutes = startTime && endTime ? Math.trunc((endTime - startTime) / 60) : DEFAULT_MINUTES;
  return { start, minutes };
}

/**
 * Returns whether a meeting would start immediately, because its start is in the current minute or
 * earlier.
 */
export const isDue = (start: Dayjs, now = dayjs()): boolean => !now.isBefore(start, "minute");

const SOON = 5;

/** Returns whether a meeting starts soon, so that changing it could confuse the participants. */
export const isApproaching = ({ startTime = 0 }: PlannedTimes, now = dayjs()): boolean =>
  !dayjs.unix(startTime).isAfter(now.add(SOON, "minute"));
