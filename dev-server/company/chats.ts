/*
 * Lays out all chats of the generated company and creates each one when it is first asked for.
 * Numbers form consecutive ranges: prepared chats, Mia's chats with one person, groups with Mia,
 * groups of others. The constructor fixes these ranges, and the other methods work out from a
 * number alone what kind of chat it is. What varies is drawn with `mix` and `pick` from the seed
 * and the chat's number, so `computedLine`, `isIn` and `computedNumber` must stay in agreement.
 */
import { CHATS, type ChatLine } from "./chat-list";
import { People } from "./people";
import { mix, pick } from "./seed";
import type { TalkLanguage } from "./talk";
import { Calendar, type Timeline } from "./timeline";
import type { Chat, CompanyPlan, Marks } from "./types";
import type { WrittenMessage } from "./written";

export interface SeededChat extends Chat {
  /**
   * Position from 0; `id` is one higher.
   */
  number: number;
  timeline: Timeline;
  /** The written messages by index. All others are generated. */
  written: ReadonlyMap<number, WrittenMessage>;
  language: TalkLanguage;
  /**
   * By person id, whereas the prepared lines use accounts.
   */
  marks: Readonly<Record<number, Partial<Marks> & { unread?: number }>>;
}

const DAY = 86_400;

/** With more chats, message ids get more than ten digits. */
const MOST_CHATS = 6000;

/** Mia, Tom, the administrator and the others whom developers log in as have the first ids. */
const FIRST_OTHER = 8;

/** Names of generated groups, with the letters and colours of their avatars. */
const TOPICS = [
  ["项目", "项目", "#7C51E0"],
  ["客户支持", "客服", "#37C3A4"],
  ["Release", "R", "#E05151"],
  ["周会", "周会", "#E09A51"],
  ["Design review", "DR", "#E05177"],
  ["数据", "数据", "#66ADFF"],
] as const;

/** All chats by number, 0 to `count` − 1. Generated ones follow the prepared ones. */
export class Chats {
  readonly count: number;
  readonly calendar: Calendar;
  private readonly lines: readonly ChatLine[];
  /**
   * Chats created so far, so that every caller gets the same object for a number.
   */
  private readonly known = new Map<number, SeededChat>();
  /**
   * Prepared chats only; the number of a generated chat is read from its gid.
   */
  private readonly numberByGid: ReadonlyMap<string, number>;
  private readonly pairs: number;
  /** Numbers from here on belong to generated groups without Mia. */
  private readonly firstOfOthers: number;
  /** Number of chats that share the requested messages, without the first one. */
  private readonly sharing: number;

  constructor(
    private readonly plan: CompanyPlan,
    private readonly people: People,
  ) {
    this.lines = CHATS.filter((line) => plan.hostile || !line.hostile);
    // Prepared chats count towards the requested ones; only the rest is generated.
    const more = Math.max(0, plan.chats - this.lines.length);
    const room = MOST_CHATS - this.lines.length - plan.groups;
    // At most 70% of the generated chats are pairs, so 1000 give up to 700, and each needs a
    // person of its own after the written ones. `room` leaves space for the requested groups below
    // `MOST_CHATS`.
    this.pairs = Math.min(people.count - People.written, Math.floor(more * 0.7), Math.max(0, room));
    this.firstOfOthers = this.lines.length + more;
    // Groups that already count towards `plan.groups`. If 300 are wanted and there are 20 prepared
    // ones and 100 generated ones with Mia, 180 groups of others follow.
    const groups = this.lines.filter(isLivingGroup).length + more - this.pairs;
    this.count = this.firstOfOthers + Math.max(0, plan.groups - groups);
    this.sharing = this.lines.filter(sharesMessages).length - 1 + more;
    this.calendar = new Calendar(plan, this.count);
    // Has to come last: `at` creates the prepared chats here and needs the ranges and the
    // calendar.
    this.numberByGid = new Map(this.lines.map((_, number) => [this.at(number).gid, number]));
  }

  at(number: number): SeededChat {
    const known = this.known.get(number);
    if (known) return known;
    const line = this.lines[number] ?? this.computedLine(number);
    const chat = this.fromLine(number, line);
    this.known.set(number, chat);
    return chat;
  }

  byGid(gid: string): SeededChat | undefined {
    const number = this.numberByGid.get(gid) ?? this.computedNumber(gid);
    if (number === undefined || number >= this.count) return undefined;
    const chat = this.at(number);
    // The number read from a gid is only a candidate. The comparison rejects a gid with a valid
    // number but a different beginning.
    return chat.gid === gid ? chat : undefined;
  }

  *prepared(): Iterable<SeededChat> {
    for (let number = 0; number < this.lines.length; number++) yield this.at(number);
  }

  *[Symbol.iterator](): Iterator<SeededChat> {
    for (let number = 0; number < this.count; number++) yield this.at(number);
  }

  /** The chats that somebody was a member of at the start. */
  *of(person: number): Iterable<SeededChat> {
    const mia = this.people.idOfWritten("mia");
    // Groups of others draw their members from `FIRST_OTHER` on, so people with lower ids needn't
    // search them.
    const end = person < FIRST_OTHER ? this.firstOfOthers : this.count;
    for (let number = 0; number < end; number++) {
      const place = number - this.lines.length;
      // Checks the membership first: creating all chats would take longer.
      if (place < 0 || person === mia || this.isIn(number, place, person)) yield this.at(number);
    }
  }

  /**
   * Repeats the choice of members in `computedLine` without creating the chat. Only groups of
   * others are created for the check.
   */
  private isIn(number: number, place: number, person: number): boolean {
    if (place < this.pairs) return person === People.written + 1 + place;
    if (number >= this.firstOfOthers) return this.at(number).members.includes(person);
    return this.othersIn(number).includes(person);
  }

  /**
   * Reverses the gids of generated chats. With 20 prepared chats and 60 written people, "1&63"
   * gives 20 + 63 − 60 − 1 = 22. The larger id is used because `pairGid` sorts as text, so either
   * side can be Mia. A group's gid ends with its number in 12 hexadecimal digits.
   */
  private computedNumber(gid: string): number | undefined {
    const [a, b] = gid.split("&").map(Number);
    if (a !== undefined && b !== undefined) {
      const number = this.lines.length + Math.max(a, b) - People.written - 1;
      return number >= this.lines.length ? number : undefined;
    }
    const number = Number.parseInt(gid.slice(-12), 16);
    return Number.isNaN(number) ? undefined : number;
  }

  /** Generated chats: Mia's with one person each, then groups with her, then groups of others. */
  private computedLine(number: number): ChatLine {
    const { seed } = this.plan;
    const place = number - this.lines.length;
    // The argument after the chat's number keeps the draws for one chat apart. A value used twice
    // would tie two properties together.
    const language = pick(["zh", "zh", "en"] as const, seed, number, 1);
    // Most chats have been quiet for months, a few are active.
    const quiet = Math.floor((mix(seed, number, 5) / 2 ** 32) ** 3 * 350);
    if (place < this.pairs) {
      return { with: ["mia", People.written + 1 + place], language, quiet };
    }
    const [topic, ...letters] = pick(TOPICS, seed, number, 4);
    const about = { name: `${topic} ${number}`, letters, language, quiet };
    if (number < this.firstOfOthers) return { ...about, with: ["mia", ...this.othersIn(number)] };
    // 3 to 20 people besides the creator, who has an id from 8 to 57. Without Mia the group gets
    // no share of the requested messages, hence the fixed `earlier`.
    const others = 3 + (mix(seed, number, 6) % 18);
    return { ...about, with: [FIRST_OTHER + (mix(seed, number, 7) % 50)], others, earlier: 12 };
  }

  private othersIn(number: number): number[] {
    const { seed } = this.plan;
    const chance = mix(seed, number, 2);
    // One group in 40 is large. Ids are drawn from 2 to `people.count`, which leaves out Mia;
    // repeated ones are dropped in `fromLine`, so a group can be smaller than `size`.
    const size = chance % 40 === 0 ? 250 : 3 + (chance % 18);
    const everybody = this.people.count - 1;
    return Array.from({ length: size }, (_, at) => 2 + (mix(seed, number, 3, at) % everybody));
  }

  /**
   * Takes consecutive ids from a drawn start and wraps around, so none repeats. With 60 people
   * there are 53 candidates, and a start at 51 gives 59, 60, 8, 9.
   */
  private chooseOthers(number: number, wanted: number): number[] {
    const all = this.people.count - FIRST_OTHER + 1;
    const first = mix(this.plan.seed, number, 8);
    return Array.from(
      { length: Math.min(wanted, all) },
      (_, at) => FIRST_OTHER + ((first + at) % all),
    );
  }

  private fromLine(number: number, line: ChatLine): SeededChat {
    const { plan, people } = this;
    const idOf = (who: string | number) =>
      typeof who === "number" ? who : people.idOfWritten(who);
    const others = this.chooseOthers(number, line.others ?? 0);
    // The set drops duplicates but keeps the order, so the creator stays first.
    const members = [...new Set([...(line.with ?? []).map(idOf), ...others])];
    const type = line.type ?? (line.name === undefined ? "one2one" : "group");
    const owner = people.byId(idOf(line.with?.[0] ?? "admin"))?.account ?? "";
    // With a single member, both halves of the gid are that person.
    const [first = 0, second = first] = members;
    const gid =
      type === "bot"
        ? `${first}&tavobot`
        : type === "one2one"
          ? pairGid(first, second)
          : groupGid(plan.seed, number);
    const { beginning = [], written = [] } = line;
    const earlier = this.earlierMessages(number, line);
    // Dates of chats are in seconds, `plan.start` is in milliseconds.
    const start = Math.floor(plan.start / 1000);
    const ago = (days?: number) => (days === undefined ? 0 : start - days * DAY);
    const timeline = this.calendar.timeline(number, {
      beginning: beginning.map((message) => message.ago),
      earlier,
      written: written.map((message) => message.ago),
      quiet: line.quiet ?? line.archived ?? line.dismissed ?? line.merged,
    });
    // Message indexes start at 1: the beginning, the generated ones, then the written ones. After
    // 2 and 10 of the former, the first written message is 13.
    const firstWritten = beginning.length + earlier + 1;
    // A minute before the first message, and one more second for each chat number; an empty chat
    // is dated 30 days back.
    const created =
      (timeline.count > 0 ? timeline.minuteOf(1) * 60 : start - 30 * DAY) - 60 - number;
    return {
      number,
      timeline,
      written: new Map([
        ...beginning.map((message, at) => [at + 1, message] as const),
        ...written.map((message, at) => [firstWritten + at, message] as const),
      ]),
      language: line.language ?? "zh",
      marks: Object.fromEntries(
        Object.entries(line.marks ?? {}).map(([account, marks]) => [idOf(account), marks]),
      ),
      gid,
      id: number + 1,
      type,
      name: line.name ?? "",
      createdDate: created,
      createdBy: owner,
      ownedBy: line.owner ?? "",
      editedDate: created,
      dismissDate: ago(line.dismissed),
      mergedDate: ago(line.merged),
      archiveDate: ago(line.archived),
      public: line.public ?? false,
      adminInvite: line.adminInvite ?? false,
      admins: (line.admins ?? []).map(idOf),
      members: type === "system" ? [] : members,
      committers:
        typeof line.speakers === "object"
          ? line.speakers.map(idOf).join(",")
          : (line.speakers ?? ""),
      pinnedMessages: (line.pinned ?? []).map((at) =>
        this.calendar.idOf(number, timeline.minuteOf(firstWritten + at)),
      ),
      mergedChats: (line.mergedFrom ?? []).map((name) => {
        // Computes the gid without `at`, which would create the other chat as well and never end
        // if two chats named each other.
        return groupGid(
          plan.seed,
          this.lines.findIndex((other) => other.name === name),
        );
      }),
      avatar: avatarOf(line, number),
    };
  }

  /** The first chat gets a fifth of the requested messages, Mia's others share the rest evenly. */
  private earlierMessages(number: number, line: ChatLine): number {
    if (!sharesMessages(line)) return line.earlier ?? 0;
    // Of 1,000,000 messages the first chat gets 200,000, also its upper limit. If 4000 chats share
    // the other 800,000, each gets 200; a larger `earlier` of the line wins.
    const longest = Math.min(200_000, Math.floor(this.plan.messages / 5));
    const share = Math.ceil((this.plan.messages - longest) / this.sharing);
    return Math.max(line.earlier ?? 0, number === 0 ? longest : share);
  }
}

/**
 * Looks for the account, not the id, so generated lines must name "mia" to get a share. `earlier:
 * 0` opts out.
 */
const sharesMessages = ({ earlier, with: members, type }: ChatLine): boolean =>
  earlier !== 0 && (type === "system" || members?.includes("mia") === true);

/**
 * Archived groups still count; dismissed or merged ones don't.
 */
const isLivingGroup = ({ name, type, dismissed, merged }: ChatLine): boolean =>
  name !== undefined && type === undefined && dismissed === undefined && merged === undefined;

/** Pictures are on this server, whose address can change: they are stored by their path. */
function avatarOf({ avatar = null, letters, picture }: ChatLine, number: number): unknown {
  if (picture) return { type: "image", data: { path: `backend/group/${picture}-${number}.png` } };
  if (!letters) return avatar;
  const [customText, bgColor] = letters;
  return { type: "text", data: { customText, bgColor } };
}

/** Sorts the ids as text: 10 comes before 9. */
export function pairGid(a: number, b: number): string {
  return [String(a), String(b)].sort().join("&");
}

/** A gid that ends with the chat's number. */
function groupGid(seed: number, number: number): string {
  const head = mix(seed, number, 99).toString(16).padStart(8, "0");
  // `computedNumber` reads exactly the last 12 digits, so this padding must match it.
  return `${head}-5a1d-4c0d-8f00-${number.toString(16).padStart(12, "0")}`;
}
