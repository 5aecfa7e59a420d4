import { type AnchorHTMLAttributes, isValidElement, type ReactNode, type Ref } from "react";
import { classes } from "@/utils/html-helper";
import { type AvatarContent, renderAvatar } from "./avatar";
import { type IconContent, renderIcon } from "./icon";
import { pressable } from "./pressable";

export interface ListItemProps extends Omit<AnchorHTMLAttributes<HTMLAnchorElement>, "title"> {
  avatar?: AvatarContent;
  icon?: IconContent;
  title?: ReactNode;
  subtitle?: ReactNode;
  actions?: ReactNode;
  divider?: boolean;
  ref?: Ref<HTMLAnchorElement>;
}

const renderText = (text: ReactNode, className: string): ReactNode =>
  isValidElement(text) ? text : <div className={className}>{text}</div>;

export default function ListItem({
  avatar,
  icon,
  title,
  subtitle,
  actions,
  divider = false,
  className,
  children,
  ...rest
}: ListItemProps) {
  const drawnIcon = renderIcon(icon);
  const drawnAvatar = renderAvatar(avatar, drawnIcon);
  const hasMoreLines = Boolean(subtitle || children);
  return (
    <a
      {...rest}
      className={classes("app-list-item item", className, {
        divider,
        "with-avatar": drawnAvatar !== null,
        "multi-lines": hasMoreLines,
      })}
      {...pressable(rest)}
    >
      {drawnAvatar}
      {drawnIcon}
      {hasMoreLines ? (
        <div className="content">
          {renderText(title, "title")}
          {subtitle ? renderText(subtitle, "subtitle") : null}
          {children}
        </div>
      ) : (
        renderText(title, "title")
      )}
      {actions}
    </a>
  );
}
