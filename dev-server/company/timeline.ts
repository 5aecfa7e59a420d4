import { mix } from "./seed";
import type { CompanyPlan } from "./types";

const MINUTES_A_DAY = 1440;
const WORK_BEGINS = 9 * 60;
const WORK_LASTS = 9 * 60;
/** In minutes: no message is older than three years. */
const SPAN = 3 * 365 * MINUTES_A_DAY;

interface TimelinePlan {
  beginning?: readonly number[];
  earlier: number;
  written?: readonly number[];
  quiet?: number;
}

/**
 * Computes the minute of each prepared message. A chat has at most one message per minute, so
 * minute and chat number make a unique id. Ids rise with time, and lead back to the message without
 * a table.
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

  /** The first id after those of the prepared company. */
  get nextId(): number {
    return this.plan.firstId + (SPAN + 2) * this.chats;
  }

  /** Notifications belong to no chat. Their ids follow that of the last message. */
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
   * Spreads `earlier` messages over working hours. The others are given in minutes before the
   * start: `beginning` comes first, `written` last. `quiet` is the number of days since the last
   * generated message.
   */
  timeline(
    chat: number,
    { beginning = [], earlier, written = [], quiet = 0 }: TimelinePlan,
  ): Timeline {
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
      const first = beginning[index - 1];
      if (first !== undefined) return this.startMinute - first;
      const back = beginning.length + earlier - index;
      if (back < 0) return minutes[-back - 1] ?? this.startMinute;
      const place = aDay - 1 - (back % aDay);
      const day = this.dayOf(lastDay - Math.floor(back / aDay));
      return day + WORK_BEGINS + place * slot + (mix(this.plan.seed, chat, index) % slot);
    };
    return new Timeline(beginning.length + earlier + minutes.length, minuteOf);
  }

  /** Numbers the working days without gaps. Day 0 of the epoch was a Thursday. */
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

  /** Number of messages up to this minute, inclusive. */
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
