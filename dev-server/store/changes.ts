import type { Chat, Marks, Message, Person } from "@dev-server/company/types";

export interface AuthToken {
  /** 64 characters. */
  token: string;
  /** Milliseconds. */
  issued: number;
  /** The token that this one takes the place of, once it is used. */
  replaces?: string;
}

export interface StoredFile {
  id: number;
  name: string;
  type: string;
  size: number;
  /** Seconds. */
  time: number;
  user: number;
  /** The chat it was sent to first; forwards are found in the messages. */
  cgid: string;
  thumbnail?: { width: number; height: number };
}

export interface Notification {
  id: number;
  cgid: string;
  /** Seconds. */
  date: number;
  sender: { id: string; name: string; avatar?: string };
  title: string;
  subtitle?: string;
  content: string;
  contentType: string;
  url?: string;
  actions?: readonly { label: string; url: string; icon?: string; type?: string }[];
}

export interface Conference {
  number: string;
  status: "notStarted" | "open" | "closed";
  /** Empty for a meeting of no chat. */
  cgid: string;
  topic: string;
  password: string;
  invitee: readonly number[];
  moderators: readonly number[];
  participants: readonly number[];
  /** Everybody who has ever taken part. */
  subscribers: readonly number[];
  startTime: number;
  endTime: number;
  note: string;
  openedDate: number;
  openedBy: number;
  type: "default" | "periodic" | "scheduled";
  isPrivate: boolean;
  isInner: boolean;
  reminderTime: number;
  hiddenFrom: readonly number[];
}

/** All that can change after the start. The journal is a list of these. */
export type Change =
  | { kind: "person"; id: number; fields: Partial<Person> }
  | { kind: "settings"; id: number; settings: Record<string, unknown> }
  | { kind: "tokens"; id: number; tokens: readonly AuthToken[] }
  | { kind: "chat"; gid: string; fields: Partial<Chat> }
  | { kind: "marks"; gid: string; person: number; fields: Partial<Marks> }
  | { kind: "message"; message: Message }
  | { kind: "file"; file: StoredFile }
  | { kind: "notification"; person: number; notification: Notification }
  | { kind: "conference"; conference: Conference }
  | { kind: "share"; file: number; cgid: string }
  /** How much a device had heard of when it went. */
  | { kind: "device"; person: number; device: string; position: number };
