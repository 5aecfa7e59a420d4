import type { MemberStatusName } from "@/core/profile/member";
import useUserOnlineStatus from "@/views/common/use-current-user/use-user-online-status";
import useMemberFact from "./use-member-fact";

/** Returns the status of a member. All members are offline while the user has no connection. */
export default function useMemberStatus(memberID: number | null | undefined): MemberStatusName {
  const isOnline = useUserOnlineStatus();
  const status = useMemberFact(memberID || 0, ({ statusName }) => statusName ?? "offline");
  if (!isOnline) return "offline";
  return memberID ? status : "unverified";
}
