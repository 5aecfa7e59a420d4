/*
 * Draws a link with an avatar, a label and further children, where ready-made elements are used
 * unchanged and other labels are wrapped.
 */
import { type AnchorHTMLAttributes, isValidElement, type ReactNode } from "react";
import { classes } from "@/utils/html-helper";
import Avatar, { type AvatarContent } from "./avatar";
import { pressable } from "./pressable";

export interface AppAvatarProps extends AnchorHTMLAttributes<HTMLAnchorElement> {
  avatar?: AvatarContent;
  label?: ReactNode;
  badge?: ReactNode;
}

function renderWithBadge(avatar: AvatarContent, badge: ReactNode): ReactNode {
  // An element can't take the badge, so it is left out here. For an object, the separate `badge`
  // replaces the object's own.
  if (isValidElement(avatar)) return avatar;
  if (typeof avatar === "object" && avatar !== null) return <Avatar {...avatar} badge={badge} />;
  return <Avatar auto={avatar} badge={badge} />;
}

export default function AppAvatar({
  avatar,
  label,
  badge,
  className,
  children,
  ...rest
}: AppAvatarProps) {
  return (
    <a {...rest} className={classes("app-avatar", className)} {...pressable(rest)}>
      {renderWithBadge(avatar, badge)}
      {isValidElement(label) ? label : <div className="text">{label}</div>}
      {children}
    </a>
  );
}
