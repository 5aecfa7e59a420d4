/**
 * Chooses which recent chats are rendered: those near the scroll position, the open one and unread
 * ones.
 */

export interface RecentRowsOptions {
  readonly activeChatId: string | null | undefined;
  /** Number of rows up to the scroll position. */
  readonly count: number;
  readonly isUnread: (gid: string) => boolean;
  /** Add the open chat even if it isn't a recent one. */
  readonly addsActive: boolean;
  /** Number of rows after the open chat, so that it can be scrolled to the top. */
  readonly behindActive?: number;
}

export const BEHIND_ACTIVE = 10;
/**
 * Maximum number of unread chats. After an absence there may be thousands; further ones are
 * rendered while scrolling.
 */
const MOST_UNREAD = 30;
/** If the open chat is further down than this, the rows before it are skipped. */
const FAR = 100;

export function chooseRecentRows(
  recents: readonly string[],
  { activeChatId, count, isUnread, addsActive, behindActive = BEHIND_ACTIVE }: RecentRowsOptions,
): readonly string[] {
  const active = activeChatId ? recents.indexOf(activeChatId) : -1;
  const last = Math.max(active < FAR ? active + behindActive : 0, count - 1);
  const behind = recents.slice(last + 1);
  const shown = new Set(behind.filter(isUnread).slice(0, MOST_UNREAD));
  if (active > last) {
    for (const gid of recents.slice(active, active + behindActive + 1)) shown.add(gid);
  }
  const rows = [...recents.slice(0, last + 1), ...behind.filter((gid) => shown.has(gid))];
  return activeChatId && active < 0 && addsActive ? [activeChatId, ...rows] : rows;
}
