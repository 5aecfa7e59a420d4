/** Which chats the history lists: all of a kind, or those in which something was found. */
import type { Chat } from "@/core/im/chat";

/** Where messages are searched: "choosed" is the chat that is shown, the empty scope is all chats. */
export type SearchScope = "choosed" | "contacts" | "groups" | "";

export const SECTION_NAMES = ["groups", "contacts", "others"] as const;
export type SectionName = (typeof SECTION_NAMES)[number];

/** The number of messages that were found, by chat. */
export type SearchHits = ReadonlyMap<string, number>;

type ListedChat = Pick<Chat, "gid"> & { readonly mergedChats?: Chat["mergedChats"] | undefined };

export interface ChatRow {
  readonly gid: string;
  /** Messages found in the chat and in those merged into it. */
  readonly count: number;
}

export interface Section {
  readonly name: SectionName;
  readonly isOpen: boolean;
  readonly rows: readonly ChatRow[];
}

export interface SectionsQuery {
  readonly scope: SearchScope;
  readonly hits: SearchHits;
  readonly open: ReadonlySet<SectionName>;
  readonly listChats: (name: SectionName) => readonly ListedChat[];
}

/** The section that is open at first: the one with the chat. */
export function findSectionOf(gid: string): SectionName {
  const [, other] = gid.split("&");
  if (other === undefined) return "groups";
  return /^\d+$/.test(other) ? "contacts" : "others";
}

function listRows(chats: readonly ListedChat[], hits: SearchHits, onlyFound: boolean): ChatRow[] {
  if (hits.size === 0) return chats.map(({ gid }) => ({ gid, count: 0 }));
  return chats.flatMap(({ gid, mergedChats = [] }) => {
    const own = [gid, ...mergedChats];
    if (onlyFound && !own.some((one) => hits.has(one))) return [];
    return [{ gid, count: own.reduce((sum, one) => sum + (hits.get(one) ?? 0), 0) }];
  });
}

export function arrangeSections({ scope, hits, open, listChats }: SectionsQuery): Section[] {
  const hasHits = hits.size > 0;
  const isScoped = scope === "contacts" || scope === "groups";
  return SECTION_NAMES.flatMap((name) => {
    if (hasHits && isScoped && name !== scope) return [];
    const isOpen = (hasHits && scope === "") || open.has(name);
    const rows = isOpen ? listRows(listChats(name), hits, scope !== "choosed") : [];
    // For all chats, only sections that show any appear.
    return scope === "" && rows.length === 0 ? [] : [{ name, isOpen, rows }];
  });
}
