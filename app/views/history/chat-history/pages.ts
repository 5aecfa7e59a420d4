/** Determines the request for another page of a chat's history. */
import type { ChatMessagePage, ChatMessagesPager } from "@/core/im/chat-messages-store/paging";

export interface PageRequest {
  readonly cgid: string;
  /** By default, the newest page is loaded. */
  readonly pager?: ChatMessagesPager;
  /** Load from the newest message of the range backwards. */
  readonly reverse: boolean;
}

export const newestPageOf = (cgid: string): PageRequest => ({ cgid, reverse: true });

/**
 * Returns undefined if the page can't be loaded directly. Only adjacent pages and both ends can.
 */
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
  // Request the newest page again, because new messages may have arrived.
  if (target === pageTotal) return newestPageOf(cgid);
  if (target !== 1) return undefined;
  const range = [0, Number.MAX_SAFE_INTEGER] as const;
  return { cgid, pager: { ...pager, pageID: 1, offset: 0, range }, reverse: false };
}
