export interface Person {
  id: number;
  account: string;
  realname: string;
  realnames: Record<string, string>;
  avatar: string;
  role: string;
  gender: "f" | "m" | "u";
  dept: number;
  admin: "super" | "no";
  email: string;
  phone: string;
  mobile: string;
  site: string;
  weixin: string;
  qq: string;
  address: string;
  deleted: boolean;
  /** Locked out, but still known. */
  disabled: boolean;
  /** Their password is typed as it is and checked by the company's directory. */
  ldap: boolean;
  /** MD5 of the password; nothing else of it is kept. */
  passwordDigest: string;
  /** How they show while no client of theirs is connected. */
  idleStatus: string;
  /** Seconds; when they first logged in today. */
  signed: number;
}

export type ChatType = "one2one" | "group" | "system" | "bot";

/** A chat as everybody sees it. Dates are seconds, 0 for never. */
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

/** What one person has set for a chat. */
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

/** What makes a company: the same values give the same people, chats and messages. */
export interface CompanyPlan {
  seed: number;
  people: number;
  chats: number;
  messages: number;
  password: string;
  hostile: boolean;
  /** Milliseconds; the newest message is just before it. */
  start: number;
  /** Message ids begin here: above those that clients know from an earlier company. */
  firstId: number;
  /** Minutes that the company's clocks are ahead of UTC. */
  zone: number;
}
