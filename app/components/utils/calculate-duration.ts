import type { Dayjs } from "dayjs";
import { lang } from "@/core/lang";

/** Returns the time between two dates, such as "( 1 小时 30 分钟 )", which always stays on one line. */
export function calculateDuration(start: Dayjs, end: Dayjs): string {
  const total = Math.abs(end.diff(start, "minute"));
  const parts = [
    [Math.floor(total / 60), "common.time.hour"],
    [total % 60, "common.time.minute"],
  ] as const;
  const words = parts.map(([count, unit]) => (count > 0 ? `${count} ${lang.string(unit)}` : ""));
  return `( ${words.join(" ").trim()} )`.replaceAll(" ", "\u00a0");
}

export default calculateDuration;
