import { type HTMLAttributes, memo } from "react";
import useRoleName from "./use-member/use-role-name";

export interface MemberRoleNameProps extends Omit<HTMLAttributes<HTMLElement>, "role"> {
  /** Its code. */
  role: string | null | undefined;
  span?: boolean;
}

/** What a role is called; its code as long as nobody has named it. */
function MemberRoleName({ role, span = false, ...rest }: MemberRoleNameProps) {
  const name = useRoleName(role) ?? role;
  return span ? <span {...rest}>{name}</span> : <div {...rest}>{name}</div>;
}

export default memo(MemberRoleName);
