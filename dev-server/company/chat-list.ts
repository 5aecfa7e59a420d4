import type { Motif } from "./attachments";
import { ARCHIVES } from "./conversations/archives";
import { COMPANY_LIFE } from "./conversations/company-life";
import { DEVELOPMENT } from "./conversations/development";
import { HOSTILE } from "./conversations/hostile";
import { MIA_GROUPS } from "./conversations/mia-groups";
import { OTHER_GROUPS } from "./conversations/other-groups";
import { PAIRS } from "./conversations/pairs";
import type { TalkLanguage } from "./talk";
import type { ChatType, Marks } from "./types";
import type { WrittenMessage } from "./written";

/** A prepared chat. Missing values are the usual ones. */
export interface ChatLine {
  /** Groups only. */
  name?: string;
  type?: ChatType;
  /** Accounts or ids of the members. The first one created the chat. */
  with?: readonly (string | number)[];
  /** Adds so many other people, but none of those whom developers log in as. */
  others?: number;
  owner?: string;
  admins?: readonly string[];
  speakers?: "$ALL" | "$ADMINS" | readonly string[];
  public?: true;
  adminInvite?: true;
  /** Days ago, like the next two. */
  archived?: number;
  dismissed?: number;
  merged?: number;
  /** Days since the last generated message. */
  quiet?: number;
  mergedFrom?: readonly string[];
  /** The group's picture, */
  picture?: Motif;
  /** or a text of up to four letters or one emoji, with its background colour. */
  letters?: readonly [text: string, colour: string];
  avatar?: unknown;
  language?: TalkLanguage;
  /** Messages before all others; at least two years old, since the generated ones follow them. */
  beginning?: readonly WrittenMessage[];
  /** Number of generated messages before the written ones. */
  earlier?: number;
  written?: readonly WrittenMessage[];
  /** Positions of the pinned messages in `written`. */
  pinned?: readonly number[];
  marks?: Readonly<Record<string, Partial<Marks> & { unread?: number }>>;
  hostile?: true;
}

/** In a large company, the first chat gets by far the most messages. */
export const CHATS: readonly ChatLine[] = [
  ...DEVELOPMENT,
  ...COMPANY_LIFE,
  ...MIA_GROUPS,
  ...ARCHIVES,
  ...OTHER_GROUPS,
  ...PAIRS,
  ...HOSTILE,
];
