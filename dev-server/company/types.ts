export interface Contact {
  email: string;
  phone: string;
  mobile: string;
  site: string;
  weixin: string;
  qq: string;
  address: string;
}

export interface Person extends Contact {
  id: number;
  account: string;
  realname: string;
  realnames: Record<string, string>;
  avatar: string;
  role: string;
  gender: "f" | "m" | "u" | "";
  dept: number;
  admin: "super" | "no";
  deleted: boolean;
  /** Can't log in, but is still listed. */
  disabled: boolean;
  /** The company's directory checks the password, which clients send as plain text. */
  ldap: boolean;
  /** MD5 of the password. */
  passwordDigest: string;
  /** Status that others see while this person has no client connected. */
  idleStatus: string;
  /** First login of the day, in seconds. */
  signed: number;
  /** When the last client disconnected, in seconds. */
  lastSeen: number;
}

export type ChatType = "one2one" | "group" | "system" | "bot";

/** What all members of a chat share. Dates are in seconds, 0 for never. */
export interface Chat {
  gid: string;
  id: number;
  type: ChatType;
  name: string;
  createdDate: number;
  createdBy: string;
  ownedBy: string;
  editedDate: number;
  dismissDate: number;
  mergedDate: number;
  archiveDate: number;
  public: boolean;
  adminInvite: boolean;
  admins: readonly number[];
  /** Empty for the system chat, which everybody is in. */
  members: readonly number[];
  committers: string;
  pinnedMessages: readonly number[];
  mergedChats: readonly string[];
  avatar: unknown;
}

/** One person's settings for a chat. */
export interface Marks {
  star: boolean;
  mute: boolean;
  hide: boolean;
  freeze: boolean;
  category: string;
  lastReadMessageIndex: number;
}

export interface Message {
  id: number;
  index: number;
  gid: string;
  cgid: string;
  user: number;
  date: number;
  type: string;
  contentType: string;
  content: string;
  data: Record<string, unknown> | string;
  deleted: boolean;
}

export interface Department {
  name: string;
  parent: number;
  order: number;
}

/** The same plan always gives the same people, chats and messages. */
export interface CompanyPlan {
  seed: number;
  people: number;
  chats: number;
  /** How many groups there are at least. Mia isn't in those that are generated for this. */
  groups: number;
  messages: number;
  password: string;
  hostile: boolean;
  /** Milliseconds. The newest prepared message is just before it. */
  start: number;
  /** Message ids begin here, above those that clients have stored from an earlier company. */
  firstId: number;
  /** The company's time zone, in minutes ahead of UTC. */
  zone: number;
}
