import dayjs, { type Dayjs } from "dayjs";

export interface MeetingTimes {
  readonly startTime: string;
  readonly endTime: string;
}

const FORMAT = "YYYY-MM-DD HH:mm:00";
const DEFAULT_MINUTES = 30;

/** Times on the wall, as the server reads them. */
export const writeTimes = (start: Dayjs, minutes: number): MeetingTimes => ({
  startTime: start.locale("en").format(FORMAT),
  endTime: start.add(minutes, "minute").locale("en").format(FORMAT),
});

export interface PlannedTimes {
  readonly startTime?: number | undefined;
  readonly endTime?: number | undefined;
}

/** What the form begins with. */
export function readTimes({ startTime, endTime }: PlannedTimes = {}, now = dayjs()) {
  const start = startTime ? dayjs.unix(startTime) : now.add(DEFAULT_MINUTES, "minute");
  const minutes = startTime && endTime ? Math.trunc((endTime - startTime) / 60) : DEFAULT_MINUTES;
  return { start, minutes };
}

/** Whether a meeting of this minute or an earlier one would begin at once. */
export const isDue = (start: Dayjs, now = dayjs()): boolean => !now.isBefore(start, "minute");

const SOON = 5;

/** Whether people may be on their way to the meeting already. */
export const isApproaching = ({ startTime = 0 }: PlannedTimes, now = dayjs()): boolean =>
  !dayjs.unix(startTime).isAfter(now.add(SOON, "minute"));
