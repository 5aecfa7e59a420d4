import dayjs from "dayjs";
import "dayjs/locale/ja";
import "dayjs/locale/vi";
import "dayjs/locale/zh-cn";
import "dayjs/locale/zh-tw";

/** Sets the language of dates. */
export function setDateLocale(langName = "zh-cn"): void {
  dayjs.locale(langName);
}
