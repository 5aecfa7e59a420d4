import dayjs from "dayjs";
import { beforeAll, expect, test } from "vitest";
import { lang } from "@/core/lang";
import { zhCN } from "@/lang/zh-cn";
import { describeConferenceTime } from "./conference-time";

beforeAll(() => lang.change("zh-cn", zhCN));

const now = dayjs("2026-05-20 12:00");
const at = (text: string) => dayjs(text).unix();

test.each([
  ["2026-05-20 09:30", undefined, "今天 09:30"],
  ["2026-05-21 10:00", "2026-05-21 11:30", "明天 10:00 - 11:30 ( 1 小时 30 分钟 )"],
  ["2026-05-19 09:30", undefined, "05-19 09:30"],
  ["2026-05-22 23:30", "2026-05-23 00:15", "05-22 23:30 - 00:15 次日 ( 45 分钟 )"],
])("a meeting from %s to %s: %s", (start, end, text) => {
  const times = { openedDate: at("2026-05-01 08:00"), startTime: at(start) };
  const all = end ? { ...times, endTime: at(end) } : times;
  expect(describeConferenceTime(all, lang, now).replaceAll("\u00a0", " ")).toBe(text);
});
