import { COMPANY_LIFE } from "./conversations/company-life";
import { DEVELOPMENT } from "./conversations/development";
import { HOSTILE } from "./conversations/hostile";
import { PAIRS } from "./conversations/pairs";
import type { TalkLanguage } from "./talk";
import type { ChatType, Marks } from "./types";
import type { WrittenMessage } from "./written";

/** A chat as it is written down; what is left out is the ordinary case. */
export interface ChatLine {
  /** Only groups have one. */
  name?: string;
  type?: ChatType;
  /** Accounts or ids; the first one made the chat. */
  with?: readonly (string | number)[];
  owner?: string;
  admins?: readonly string[];
  speakers?: "$ALL" | "$ADMINS" | readonly string[];
  public?: true;
  adminInvite?: true;
  /** Days ago. */
  archived?: number;
  dismissed?: number;
  merged?: number;
  /** For how many days nothing has been written. */
  quiet?: number;
  mergedFrom?: readonly string[];
  avatar?: unknown;
  language?: TalkLanguage;
  /** How many computed messages come before the written ones. */
  earlier?: number;
  written?: readonly WrittenMessage[];
  /** Places of pinned messages among the written ones. */
  pinned?: readonly number[];
  marks?: Readonly<Record<string, Partial<Marks> & { unread?: number }>>;
  hostile?: true;
}

/** The first one is the long chat of a large company. */
export const CHATS: readonly ChatLine[] = [...DEVELOPMENT, ...COMPANY_LIFE, ...PAIRS, ...HOSTILE];
