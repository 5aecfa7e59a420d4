/** The way from one page of a chat's history to another. */
import type { ChatMessagePage, ChatMessagesPager } from "@/core/im/chat-messages-store/paging";

export interface PageRequest {
  readonly cgid: string;
  /** The newest page unless set. */
  readonly pager?: ChatMessagesPager;
  /** From the newest message of the range down. */
  readonly reverse: boolean;
}

export const newestPageOf = (cgid: string): PageRequest => ({ cgid, reverse: true });

/** Nothing for pages that can't be reached in one step: only neighbours and both ends can. */
export function findPage(
  cgid: string,
  { pager, prevPager, nextPager }: Pick<ChatMessagePage, "pager" | "prevPager" | "nextPager">,
  wanted: number,
): PageRequest | undefined {
  const { pageID, pageTotal } = pager;
  const target = Math.max(1, Math.min(wanted, pageTotal));
  if (target === pageID) return undefined;
  if (target === pageID - 1 && prevPager) return { cgid, pager: prevPager, reverse: true };
  if (target === pageID + 1 && nextPager) return { cgid, pager: nextPager, reverse: false };
  // Messages may have come meanwhile: the newest page is found anew.
  if (target === pageTotal) return newestPageOf(cgid);
  if (target !== 1) return undefined;
  const range = [0, Number.MAX_SAFE_INTEGER] as const;
  return { cgid, pager: { ...pager, pageID: 1, offset: 0, range }, reverse: false };
}
