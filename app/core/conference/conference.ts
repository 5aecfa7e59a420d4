/** A meeting, as stored by the chat server. */
import { isRecord } from "@/utils/is-record";
import { limitName } from "@/utils/string-helper";

export const ConferenceType = {
  /** Starts immediately. */
  default: "default",
  periodic: "periodic",
  /** Has a planned start and end. */
  scheduled: "scheduled",
} as const;

export type ConferenceType = (typeof ConferenceType)[keyof typeof ConferenceType];
export type ConferenceStatus = "notStarted" | "open" | "closed";

/** Times are Unix timestamps in seconds, and members are given by their ids. */
export interface Conference {
  /** Also the name of the room on the conference server. */
  readonly number: string;
  readonly status: ConferenceStatus;
  /** Gid of the chat that the meeting belongs to. */
  readonly cgid?: string;
  readonly topic?: string;
  readonly password?: string;
  readonly invitee: readonly number[];
  readonly moderators: readonly number[];
  readonly participants: readonly number[];
  readonly subscribers: readonly number[];
  readonly startTime?: number;
  readonly endTime?: number;
  readonly note?: string;
  readonly openedDate: number;
  readonly openedBy: number;
  readonly type: ConferenceType;
  readonly isPrivate: boolean;
  readonly isInner: boolean;
  readonly reminderTime: number;
}

const readText = (value: unknown): string | undefined =>
  typeof value === "string" ? value : undefined;

const readNumber = (value: unknown): number | undefined =>
  typeof value === "number" ? value : undefined;

/** Servers send 0 for a missing time. */
const readTime = (value: unknown): number | undefined => readNumber(value) || undefined;

const readNumberText = (value: unknown): number | undefined => {
  const number = typeof value === "string" ? Number(value) : Number.NaN;
  return Number.isNaN(number) ? undefined : number;
};

const readFlag = (value: unknown): boolean | undefined =>
  typeof value === "string" ? value === "1" : undefined;

const readIds = (value: unknown): readonly number[] | undefined =>
  readText(value)
    ?.split(",")
    .filter((piece) => piece !== "")
    .map(Number);

const readOneOf =
  <Name extends string>(...names: readonly Name[]) =>
  (value: unknown): Name | undefined =>
    names.find((name) => name === value);

type Fields = {
  readonly [Name in keyof Conference]-?: (value: unknown) => Conference[Name] | undefined;
};

const fields: Fields = {
  number: readText,
  status: readOneOf("notStarted", "open", "closed"),
  cgid: readText,
  topic: (value) => (typeof value === "string" ? limitName(value) : undefined),
  password: readText,
  invitee: readIds,
  moderators: readIds,
  participants: readIds,
  subscribers: readIds,
  startTime: readTime,
  endTime: readTime,
  note: readText,
  openedDate: readNumber,
  openedBy: readNumberText,
  type: readOneOf(...Object.values(ConferenceType)),
  isPrivate: readFlag,
  isInner: readFlag,
  reminderTime: readNumberText,
};

const OPTIONAL = new Set(["cgid", "topic", "password", "startTime", "endTime", "note"]);

export const ConferenceSchema = {
  /** Throws an error if a required field is missing or invalid. */
  parse(value: unknown): Conference {
    const source = isRecord(value) ? value : {};
    const entries = Object.entries(fields).map(([name, read]) => [name, read(source[name])]);
    const missing = entries.flatMap(([name, found]) =>
      found === undefined && !OPTIONAL.has(String(name)) ? [name] : [],
    );
    if (missing.length > 0)
      throw new Error(`Invalid meeting: ${missing.join(", ")} can't be read.`);
    return Object.fromEntries(entries.filter(([, found]) => found !== undefined));
  },
};

/** Like `ConferenceSchema.parse`, but logs an invalid record and returns undefined. */
export function readConference(value: unknown): Conference | undefined {
  try {
    return ConferenceSchema.parse(value);
  } catch (error) {
    console.warn("ConferenceSchema parse error", error);
    return undefined;
  }
}
