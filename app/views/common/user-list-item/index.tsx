import { type AnchorHTMLAttributes, memo } from "react";
import { pressable } from "@/components/pressable";
import replaceable from "@/components/replaceable";
import type { User } from "@/core/profile/user";
import { classes } from "@/utils/html-helper";
import MemberAvatarCommon from "@/views/common/member-avatar/member-avatar-common";
import "./user-list-item.css";

export interface UserListItemProps extends AnchorHTMLAttributes<HTMLAnchorElement> {
  user: User;
  avatarSize?: number;
  avatarClassName?: string;
}

/** Account that is saved on this computer. */
function UserListItem({
  user,
  avatarSize = 30,
  avatarClassName,
  className = "-items-center",
  children,
  ...rest
}: UserListItemProps) {
  const { account, avatar, displayName, serverUrl } = user;
  return (
    <a
      {...rest}
      {...pressable(rest, "button")}
      className={classes("app-user-list-item item", className)}
    >
      <MemberAvatarCommon
        className={avatarClassName}
        size={avatarSize}
        code={account}
        avatar={avatar}
        displayName={displayName}
      />
      <div className="content">
        <div className="title">
          <span>{displayName}</span> <small className="muted">@{account}</small>
        </div>
        <div className="subtitle">{serverUrl}</div>
      </div>
      {children}
    </a>
  );
}

export default replaceable("views/common/UserListItem", memo(UserListItem));
