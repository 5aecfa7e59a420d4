import type { Chat, Marks, Message, Person } from "@dev-server/company/types";

export interface AuthToken {
  /** 64 characters. */
  token: string;
  /** Milliseconds. */
  issued: number;
  /** The older token that is revoked when this one is first used. */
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
  /** The first chat that it was sent to. */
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
  /** Empty for a meeting without a chat. */
  cgid: string;
  topic: string;
  password: string;
  invitee: readonly number[];
  moderators: readonly number[];
  participants: readonly number[];
  /** Everybody who has taken part so far. */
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

/** Everything that can change after the start. The journal is a list of these. */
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
  /** Position in the event log at which a device disconnected. */
  | { kind: "device"; person: number; device: string; position: number };
