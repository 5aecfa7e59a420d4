import { type HTMLAttributes, memo } from "react";
import replaceable from "@/components/replaceable";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import useMember from "@/views/common/use-member";
import useDept from "@/views/common/use-member/use-dept";
import useRoleName from "@/views/common/use-member/use-role-name";
import ProfileFacts from "./profile-facts";
import ProfileHead from "./profile-head";
import "./member-profile.css";

export interface MemberProfileProps extends HTMLAttributes<HTMLDivElement> {
  memberId: number;
  /** Layout for narrow containers. */
  compact?: boolean;
}

const AVATAR_SIZE = 80;

/** Profile of a member for use inside other views. */
function MemberProfile({ memberId, compact = false, className, ...rest }: MemberProfileProps) {
  const [lang] = useLang();
  const [member] = useMember(memberId);
  const { role, dept, email, mobile, phone } = member;
  return (
    <div {...rest} className={classes("app-member-profile", className, { compact })}>
      <ProfileHead member={member} avatarSize={AVATAR_SIZE} showStatusDot />
      <hr className="divider" />
      <ProfileFacts
        facts={[
          [lang.string("member.role"), useRoleName(role)],
          [lang.string("member.dept"), useDept(dept)?.name],
          [lang.string("member.profile.email"), email],
          [lang.string("member.profile.mobile"), mobile],
          [lang.string("member.profile.phone"), phone],
        ]}
      />
    </div>
  );
}

export default replaceable("views/common/MemberProfile", memo(MemberProfile));
