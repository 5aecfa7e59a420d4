import dayjs from "dayjs";
import "dayjs/locale/ja";
import "dayjs/locale/vi";
import "dayjs/locale/zh-cn";
import "dayjs/locale/zh-tw";

/** Dates name their weekdays and months in the interface's language from now on. */
export function setDateLocale(langName = "zh-cn"): void {
  dayjs.locale(langName);
}
