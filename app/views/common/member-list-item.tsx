import { type AnchorHTMLAttributes, isValidElement, memo, type ReactNode } from "react";
import { pressable } from "@/components/pressable";
import replaceable from "@/components/replaceable";
import { classes } from "@/utils/html-helper";
import MemberAvatar from "./member-avatar";
import useMemberName from "./use-member/use-member-name";

export interface MemberListItemProps extends AnchorHTMLAttributes<HTMLAnchorElement> {
  memberID: number;
  /** Replaces the name. */
  label?: ReactNode;
  avatarSize?: number;
  avatarClassName?: string | undefined;
}

function renderLabel(label: ReactNode, name: string): ReactNode {
  if (isValidElement(label)) return label;
  const text = label || name;
  if (text) return <span className="title">{text}</span>;
  return <span className="title loading-holder -relative loading-holder-line" />;
}

function MemberListItem({
  memberID,
  label,
  className = "-items-center",
  avatarSize = 24,
  avatarClassName,
  children,
  ...rest
}: MemberListItemProps) {
  const name = useMemberName(memberID);
  return (
    <a
      {...rest}
      className={classes("app-member-list-item item", className)}
      {...pressable(rest, "button")}
    >
      <MemberAvatar
        memberID={memberID}
        size={avatarSize}
        className={avatarClassName}
        showStatusDot
      />
      {renderLabel(label, name)}
      {children}
    </a>
  );
}

export default replaceable("views/common/MemberListItem", memo(MemberListItem));
