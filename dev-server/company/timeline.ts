import { mix } from "./seed";
import type { CompanyPlan } from "./types";

const MINUTES_A_DAY = 1440;
const WORK_BEGINS = 9 * 60;
const WORK_LASTS = 9 * 60;
/** Nothing was said more than three years before the start. */
const SPAN = 3 * 365 * MINUTES_A_DAY;

/**
 * Which minute each message of the company was written in. A chat has at most one message a minute,
 * so minute and chat together make an id: it rises with time across all chats and leads back to the
 * message without a table.
 */
export class Calendar {
  readonly startMinute: number;
  private readonly firstMinute: number;

  constructor(
    private readonly plan: CompanyPlan,
    private readonly chats: number,
  ) {
    this.startMinute = Math.floor(plan.start / 60_000);
    this.firstMinute = this.startMinute - SPAN;
  }

  /** Everything of the company has a smaller id. */
  get nextId(): number {
    return this.plan.firstId + (SPAN + 2) * this.chats;
  }

  /** Notifications belong to no chat: they come right after the last message. */
  notificationId(place: number): number {
    return this.idOf(place, this.startMinute + 1);
  }

  idOf(chat: number, minute: number): number {
    return this.plan.firstId + (minute - this.firstMinute) * this.chats + chat;
  }

  placeOf(id: number): { chat: number; minute: number } {
    const place = Math.max(0, id - this.plan.firstId);
    return { chat: place % this.chats, minute: Math.floor(place / this.chats) + this.firstMinute };
  }

  /**
   * `earlier` messages spread over working hours, then one for each entry of `written`, which says
   * how many minutes before the start it was sent. A chat may have been quiet for some days.
   */
  timeline(chat: number, earlier: number, written: readonly number[], quiet = 0): Timeline {
    const minutes: number[] = [];
    let next = this.startMinute;
    for (const ago of written.toReversed()) {
      next = Math.min(this.startMinute - ago, next - 1);
      minutes.unshift(next);
    }
    const quietFrom = this.startMinute - quiet * MINUTES_A_DAY;
    const lastDay = this.workdayBefore(Math.min(minutes[0] ?? quietFrom, quietFrom));
    const aDay = Math.max(3, Math.ceil(earlier / 500));
    const slot = Math.floor(WORK_LASTS / aDay);
    const minuteOf = (index: number): number => {
      if (index > earlier) return minutes[index - earlier - 1] ?? this.startMinute;
      const back = earlier - index;
      const place = aDay - 1 - (back % aDay);
      const day = this.dayOf(lastDay - Math.floor(back / aDay));
      return day + WORK_BEGINS + place * slot + (mix(this.plan.seed, chat, index) % slot);
    };
    return new Timeline(earlier + minutes.length, minuteOf);
  }

  /** Working days are numbered without a gap; day 0 of the epoch was a Thursday. */
  private workdayBefore(minute: number): number {
    const day = Math.floor((minute + this.plan.zone) / MINUTES_A_DAY) + 3;
    return Math.floor(day / 7) * 5 + Math.min(day % 7, 5) - 1;
  }

  private dayOf(workday: number): number {
    const day = Math.floor(workday / 5) * 7 + (workday % 5) - 3;
    return day * MINUTES_A_DAY - this.plan.zone;
  }
}

export class Timeline {
  constructor(
    readonly count: number,
    readonly minuteOf: (index: number) => number,
  ) {}

  /** How many messages were written up to and in this minute. */
  countUpTo(minute: number): number {
    let low = 0;
    let high = this.count;
    while (low < high) {
      const middle = Math.ceil((low + high) / 2);
      if (this.minuteOf(middle) <= minute) low = middle;
      else high = middle - 1;
    }
    return low;
  }
}
