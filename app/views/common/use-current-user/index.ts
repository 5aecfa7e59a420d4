import { useEffect, useState } from "react";
import { events } from "@/core/events";
import { membersStore } from "@/core/members/members-store";
import { getCurrentUser, onSwapUser, onUserLogin } from "@/core/profile";
import type { Member } from "@/core/profile/member";
import type { User } from "@/core/profile/user";

/** Replaced with each change, because the user record itself is changed in place. */
export type CurrentUserHolder = readonly [user: User | null];

/** Returns the current user, also while they are logged out. */
export default function useCurrentUser(): CurrentUserHolder {
  const [holder, setHolder] = useState<CurrentUserHolder>(() => [getCurrentUser()]);
  const { id, account } = getCurrentUser() ?? {};
  useEffect(() => {
    const update = () => setHolder([getCurrentUser()]);
    update();
    const ids = [onSwapUser(update), onUserLogin(update)];
    const subscription = id ? membersStore.subscribe(id, (_: Member) => update()) : null;
    return () => {
      events.off(...ids);
      if (subscription) membersStore.unsubscribe(subscription);
    };
  }, [id, account]);
  return holder;
}
