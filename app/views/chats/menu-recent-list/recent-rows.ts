/** Which recent chats get a row: those in reach, and those that wait for the user. */

export interface RecentRowsOptions {
  readonly activeChatId: string | null | undefined;
  /** How far the list has been scrolled, in rows. */
  readonly count: number;
  readonly isUnread: (gid: string) => boolean;
  /** The open chat may stand in the list though it isn't a recent one. */
  readonly addsActive: boolean;
}

const BEHIND_ACTIVE = 10;
/** After a week away there may be thousands; those further down come as the list is scrolled. */
const MOST_UNREAD = 30;
/** So far down, the open chat stands alone behind the others, as unread ones do. */
const FAR = 100;

export function chooseRecentRows(
  recents: readonly string[],
  { activeChatId, count, isUnread, addsActive }: RecentRowsOptions,
): readonly string[] {
  const active = activeChatId ? recents.indexOf(activeChatId) : -1;
  const last = Math.max(active < FAR ? active + BEHIND_ACTIVE : 0, count - 1);
  const behind = recents.slice(last + 1);
  const waiting = new Set(behind.filter(isUnread).slice(0, MOST_UNREAD));
  const rows = [
    ...recents.slice(0, last + 1),
    ...behind.filter((gid) => gid === activeChatId || waiting.has(gid)),
  ];
  return activeChatId && active < 0 && addsActive ? [activeChatId, ...rows] : rows;
}
