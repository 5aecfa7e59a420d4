/** Mia's meetings: past, running and planned ones. */
import type { Conference } from "@dev-server/store/changes";
import type { Company } from "./company";

/**
 * The presence of "lasts" splits the lines into two kinds: with it a meeting becomes "scheduled"
 * and gets a start and an end, without it the meeting is a "default" one whose startTime stays 0.
 */
interface MeetingLine {
  topic: string;
  /** Accounts. The first one created the meeting. */
  people: string;
  /** Minutes after the start of the server, or days from today and a time, like "1 23:30". */
  at: number | string;
  /** In minutes. Only set for planned meetings. */
  lasts?: number;
  note?: string;
  password?: string;
  /** Accounts of the current participants. */
  running?: string;
}

const AGENDA = `Agenda
1. What we learned from the last release
2. Which of the open questions block somebody
3. Who takes over the on-call week

Notes from last time: https://example.com/notes/412`;

/**
 * The place in this list goes into the meeting number, so a line inserted in the middle renumbers
 * all later meetings. Append new ones where the numbers matter. Up to 22 lines the numbers keep
 * nine digits.
 */
const MEETINGS: readonly MeetingLine[] = [
  { topic: "性能测试复盘", people: "sun.qian mia zhou.hao", at: -28_900 },
  { topic: "周会 会议", people: "mia zhao.min liu.yifan", at: -20_160 },
  { topic: "Interview: frontend", people: "ma.wenli mia", at: -17_340 },
  { topic: "林米娅 的会议", people: "mia xu.jing", at: -14_400 },
  { topic: "发布前检查", people: "liu.yifan mia huang.ting wu.lei", at: -10_080 },
  { topic: "周会 会议", people: "mia zhao.min liu.yifan", at: -10_050 },
  { topic: "Support handover", people: "yuki mia", at: -7_230 },
  { topic: "设计走查", people: "ouyang.ruoxi mia xu.jing", at: -4_300 },
  { topic: "<b>Robin</b> & friends", people: "robin mia", at: -2_900 },
  { topic: "赵敏 的会议", people: "zhao.min mia", at: -1_470 },
  { topic: "上周遗留问题", people: "mia sun.qian", at: -8_640, lasts: 30 },
  { topic: "季度目标讨论", people: "chen.siyuan mia wang.jianguo", at: "-1 10:00", lasts: 90 },
  { topic: "Coffee with Robin", people: "robin mia", at: -12, running: "robin" },
  { topic: "薪资沟通", people: "ma.wenli mia", at: 35, lasts: 30, password: "2468" },
  { topic: "Stand-up", people: "mia robin xiaohe yuki", at: 90, lasts: 15 },
  {
    topic: "客户端性能、可访问性与离线使用体验改进方案第二次联合评审会议（含设计、测试与客户支持）",
    people: "xu.jing mia zhao.min liu.yifan sun.qian zhou.hao huang.ting ouyang.ruoxi gao.yuan",
    at: 180,
    lasts: 120,
    note: AGENDA,
  },
  { topic: "产品演示", people: "liu.yifan mia zhao.min", at: "1 15:00", lasts: 45 },
  {
    topic: "夜间升级",
    people: "wu.lei mia",
    at: "1 23:30",
    lasts: 75,
    note: "升级期间请不要发版。",
  },
  { topic: "Retrospective", people: "mia zhao.min liu.yifan", at: "2 09:30", lasts: 60 },
  { topic: "月度总结", people: "mia chen.siyuan xu.jing", at: "9 16:00", lasts: 60 },
];

/**
 * In seconds, like all times that leave createConferences. The "at" and "lasts" values are minutes
 * and get multiplied by 60.
 */
const DAY = 86_400;
const QUARTER = 900;

export function createConferences({ people, plan }: Company): Conference[] {
  const now = Math.floor(plan.start / 1000);
  // An account without an id is dropped and leaves no gap. If that happens to the first account,
  // the second one becomes the creator.
  const idsOf = (accounts = "") =>
    accounts.split(" ").flatMap((account) => people.idOf(account) ?? []);
  const startOf = (at: number | string) => {
    if (typeof at === "number") return now + at * 60;
    const [day = 0, hour = 0, minute = 0] = at.split(/[ :]/).map(Number);
    // Shifts to local time before cutting off the day, then shifts back. With a zone of 480, 20:00
    // UTC is already 04:00 of the next local day, so midnight is 16:00 UTC. Without the shift, "1
    // 23:30" would count from midnight in UTC.
    const midnight = Math.floor((now + plan.zone * 60) / DAY) * DAY - plan.zone * 60;
    return midnight + day * DAY + hour * 3600 + minute * 60;
  };
  return MEETINGS.map(({ at, lasts, people: accounts, running, ...about }, place) => {
    const start = startOf(at);
    // Rounds up, so a planned start never moves into the past: 10:42 becomes 10:45, and 10:45
    // stays. The 0 of unplanned meetings also keeps them from ever being "notStarted" below.
    const startTime = lasts ? Math.ceil(start / QUARTER) * QUARTER : 0;
    const ids = idsOf(accounts);
    const [openedBy = 0] = ids;
    const participants = idsOf(running);
    // The order of the properties matters: the spread brings the topic and, where a line has them,
    // note and password, which replace the empty defaults above it. Planned meetings invite
    // everybody including the creator, the others leave the creator out. A planned meeting counts
    // as opened half a day before its start or before now, whichever is earlier, so openedDate is
    // never in the future.
    return {
      number: String(208_460_137 + place * 37_215_689),
      status: startTime > now ? "notStarted" : participants.length > 0 ? "open" : "closed",
      cgid: "",
      password: "",
      note: "",
      ...about,
      invitee: lasts ? ids : ids.slice(1),
      moderators: [openedBy],
      participants,
      subscribers: startTime > now ? [] : ids,
      startTime,
      endTime: startTime + (lasts ?? 0) * 60,
      openedDate: lasts ? Math.min(startTime, now) - DAY / 2 : start,
      openedBy,
      type: lasts ? "scheduled" : "default",
      isPrivate: false,
      isInner: true,
      reminderTime: lasts ? 10 : 0,
      hiddenFrom: [],
    };
  });
}
