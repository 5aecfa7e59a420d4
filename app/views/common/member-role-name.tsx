import { type HTMLAttributes, memo } from "react";
import useRoleName from "./use-member/use-role-name";

export interface MemberRoleNameProps extends Omit<HTMLAttributes<HTMLElement>, "role"> {
  /** Code of the role. */
  role: string | null | undefined;
  span?: boolean;
}

/** Name of a role. Shows the code until the name is known. */
function MemberRoleName({ role, span = false, ...rest }: MemberRoleNameProps) {
  const name = useRoleName(role) ?? role;
  return span ? <span {...rest}>{name}</span> : <div {...rest}>{name}</div>;
}

export default memo(MemberRoleName);
