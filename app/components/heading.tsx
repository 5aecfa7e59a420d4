import { type AnchorHTMLAttributes, createElement, isValidElement, type ReactNode } from "react";
import { classes } from "@/utils/html-helper";
import { type AvatarContent, renderAvatar } from "./avatar";
import { type IconContent, renderIcon } from "./icon";
import { pressable } from "./pressable";

export interface HeadingProps
  extends Omit<AnchorHTMLAttributes<HTMLAnchorElement>, "type" | "title"> {
  /** The HTML element, such as "h2". */
  type?: string;
  avatar?: AvatarContent;
  icon?: IconContent;
  title?: ReactNode;
  nav?: ReactNode;
}

export default function Heading({
  type = "a",
  avatar,
  icon,
  title,
  nav,
  className,
  children,
  ...rest
}: HeadingProps) {
  const avatarIcon = typeof icon === "string" || isValidElement(icon) ? icon : null;
  const hasTitle = title !== undefined && title !== null && title !== false;
  return createElement(
    type,
    {
      ...rest,
      className: classes("app-heading", className),
      ...(type === "a" && pressable(rest)),
    },
    renderAvatar(avatar, avatarIcon),
    renderIcon(icon),
    hasTitle && !isValidElement(title) ? <div className="title">{title}</div> : title,
    nav,
    children,
  );
}
