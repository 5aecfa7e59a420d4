import { type AnchorHTMLAttributes, type MouseEvent, memo, type ReactNode, useState } from "react";
import Avatar from "@/components/avatar";
import { classes } from "@/utils/html-helper";

export interface NavbarItemProps
  extends Omit<AnchorHTMLAttributes<HTMLAnchorElement>, "id" | "children"> {
  id: string;
  label: ReactNode;
  /** Name or URL of an icon. */
  icon?: string;
  iconClassName?: string;
  hint?: string;
  url: string;
  click?: (event: MouseEvent<HTMLAnchorElement>) => unknown;
  active?: boolean;
  /** Number in the badge, which fades out at 0. Undefined shows no badge. */
  noticeCount?: number | undefined;
  children?: ReactNode;
}

const ICON_SIZE = 30;

function NavbarItem({
  id,
  label,
  icon,
  iconClassName,
  hint = typeof label === "string" ? label : undefined,
  url,
  className,
  click,
  active = false,
  noticeCount,
  children,
  ...rest
}: NavbarItemProps) {
  // After a click the hint would cover the new page until the pointer leaves.
  const [wasPressed, setPressed] = useState(false);
  const isCounted = typeof noticeCount === "number";
  // Include the number of new messages for screen readers.
  const spoken = hint && noticeCount ? `${hint} ${noticeCount}` : hint;
  return (
    <a
      aria-label={spoken}
      aria-current={active ? "page" : undefined}
      {...rest}
      data-id={id}
      data-hint={hint}
      className={classes("nav-item hint--right", className, { active, "hint-hidden": wasPressed })}
      href={url}
      draggable={false}
      onClick={click}
      onPointerDown={() => setPressed(true)}
      onPointerLeave={() => setPressed(false)}
    >
      {icon && <Avatar auto={icon} size={ICON_SIZE} {...(iconClassName && { iconClassName })} />}
      {isCounted && (
        <span
          className={classes("label badge red", { "is-empty": noticeCount === 0 })}
          aria-hidden={noticeCount === 0}
        >
          {noticeCount}
        </span>
      )}
      {children}
    </a>
  );
}

export default memo(NavbarItem);
