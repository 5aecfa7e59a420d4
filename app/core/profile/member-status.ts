import { StatusMapper } from "@/utils/status";
import type { StatusKeeper } from "@/utils/status-keeper";

export const ONLINE_FROM = 2;

/** If two names share a value, the later one is displayed: "offline" after a lost connection. */
export const memberStatus = new StatusMapper(
  {
    unverified: 0,
    disconnect: 1,
    offline: 1,
    logged: ONLINE_FROM,
    online: 3,
    busy: 4,
    away: 5,
    meeting: 6,
  },
  "unverified",
  [],
  { isOnline: ({ value }: { readonly value: number }) => value >= ONLINE_FROM },
);

export type MemberStatusName = keyof typeof memberStatus.$;
export type MemberStatus = MemberStatusName | number;
export type MemberStatusKeeper = StatusKeeper<MemberStatusName, typeof memberStatus.helpers>;

export const isMemberOffline = (status: MemberStatus): boolean =>
  memberStatus.isLessOrSame(status, "offline");
