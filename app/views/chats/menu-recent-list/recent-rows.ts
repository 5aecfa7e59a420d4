/** Which recent chats get a row: those in reach, and those that wait for the user. */

export interface RecentRowsOptions {
  readonly activeChatId: string | null | undefined;
  /** How far the list has been scrolled, in rows. */
  readonly count: number;
  readonly isUnread: (gid: string) => boolean;
  /** The open chat may stand in the list though it isn't a recent one. */
  readonly addsActive: boolean;
  /** How many rows follow the open chat's: enough to let it stand at the top. */
  readonly behindActive?: number;
}

export const BEHIND_ACTIVE = 10;
/** After a week away there may be thousands; those further down come as the list is scrolled. */
const MOST_UNREAD = 30;
/** So far down, the rows between are left out. */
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
