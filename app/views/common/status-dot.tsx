import { type HTMLAttributes, memo } from "react";
import replaceable from "@/components/replaceable";
import { useLang } from "@/core/lang/lang-context";
import {
  type MemberStatus,
  type MemberStatusName,
  memberStatus,
} from "@/core/profile/member-status";
import { classes, rem } from "@/utils/html-helper";

export interface StatusDotProps extends HTMLAttributes<HTMLSpanElement> {
  status?: MemberStatus | null | undefined;
  /** In pixels, for both width and height. */
  size?: number;
  /** True shows the name of the status next to the dot, a string shows that text. */
  label?: boolean | string;
}

const DEFAULT_SIZE = 14;

/**
 * Returns the status name. "disconnect" is only used for the current user; for others it is
 * "offline".
 */
function nameOf(status: MemberStatus | null | undefined): MemberStatusName {
  const name = memberStatus.getName(status ?? "unverified") ?? "unverified";
  return name === "disconnect" ? "offline" : name;
}

function StatusDot({
  status,
  size = DEFAULT_SIZE,
  className = "-rounded-full",
  style,
  label = false,
  ...rest
}: StatusDotProps) {
  const [lang] = useLang();
  const name = nameOf(status);
  const length = size ? rem(size) : undefined;
  const dot = (
    <span
      {...rest}
      className={classes("status-dot", className, `status-${name}`)}
      style={{ ...style, ...(length && { width: length, height: length }) }}
    />
  );
  if (!label) return dot;
  const shownName = name === "unverified" ? "offline" : name;
  return (
    <span className="app-member-status">
      {dot}&nbsp;{label === true ? lang.string(`member.status.${shownName}`) : label}
    </span>
  );
}

export default replaceable("views/common/StatusDot", memo(StatusDot));
