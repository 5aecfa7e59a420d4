import { memo, useEffect, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { Member } from "@/core/profile/member";
import MemberAvatarCommon, { type MemberAvatarLook } from "./member-avatar-common";

export interface MemberAvatarProps extends MemberAvatarLook {
  memberID: number;
}

interface Shown {
  readonly avatar?: string | undefined;
  readonly status?: number | undefined;
  readonly displayName?: string | undefined;
}

const shownOf = (member: Member | null | undefined): Shown => {
  const { avatar, status, displayName } = member ?? {};
  return { avatar, status, displayName };
};

const isSame = (a: Shown, b: Shown): boolean =>
  a.avatar === b.avatar && a.status === b.status && a.displayName === b.displayName;

const readMember = (id: number): Shown =>
  shownOf(id > 0 ? chathistoryAPI.membersStore.getMember(id) : null);

/** Avatar of a member. It is updated when the member changes, and unknown members are requested. */
function MemberAvatar({ memberID, ...look }: MemberAvatarProps) {
  const [shown, setShown] = useState(() => readMember(memberID));
  useEffect(() => {
    const update = (next: Shown) => setShown((held) => (isSame(held, next) ? held : next));
    update(readMember(memberID));
    if (memberID <= 0) return;
    const id = chathistoryAPI.membersStore.subscribe(memberID, (member) => {
      if (member) update(shownOf(member));
    });
    return () => {
      chathistoryAPI.membersStore.unsubscribe(id);
    };
  }, [memberID]);
  return <MemberAvatarCommon {...look} {...shown} code={memberID} />;
}

export default memo(MemberAvatar);
