import { useEffect, useState } from "react";
import { membersStore } from "@/core/members/members-store";
import type { Member } from "@/core/profile/member";

/** A new list with every notice: the record in it may still be the same one, changed in place. */
export type MemberHolder = readonly [member: Member];

const read = (id: number): MemberHolder => [membersStore.getMemberOrTemp(id)];

/** A colleague as they are now; somebody without a name until they are known. */
export default function useMember(memberID: number): MemberHolder {
  const [held, setHeld] = useState(() => ({ memberID, holder: read(memberID) }));
  useEffect(() => {
    const update = (): void => setHeld({ memberID, holder: read(memberID) });
    const id = membersStore.subscribe(memberID, update);
    setHeld((last) => (last.memberID === memberID ? last : { memberID, holder: read(memberID) }));
    return () => {
      membersStore.unsubscribe(id);
    };
  }, [memberID]);
  return held.memberID === memberID ? held.holder : read(memberID);
}
