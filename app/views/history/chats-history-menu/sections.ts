/** Determines which chats the history lists: all of a type, or those with search results. */
import type { Chat } from "@/core/im/chat";

/** Scope of the search: "choosed" is the selected chat, an empty text means all chats. */
export type SearchScope = "choosed" | "contacts" | "groups" | "";

const SECTION_NAMES = ["groups", "contacts", "others"] as const;
export type SectionName = (typeof SECTION_NAMES)[number];

/** Number of search results by chat. */
export type SearchHits = ReadonlyMap<string, number>;

type ListedChat = Pick<Chat, "gid"> & { readonly mergedChats?: Chat["mergedChats"] | undefined };

export interface ChatRow {
  readonly gid: string;
  /** Results in the chat and in groups that were merged into it. */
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

/** Returns the section that contains a chat. */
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
    // If all chats are searched, empty sections are hidden.
    return scope === "" && rows.length === 0 ? [] : [{ name, isOpen, rows }];
  });
}
