import type { HTMLAttributes, ReactNode } from "react";
import { classes } from "@/utils/html-helper";
import Icon from "./icon";

export interface SpinnerProps extends HTMLAttributes<HTMLDivElement> {
  iconName?: string;
  iconClassName?: string;
  iconSize?: number;
  label?: ReactNode;
  labelClassName?: string;
}

export default function Spinner({
  iconName = "loading",
  iconClassName = "spin text-gray -inline-block",
  iconSize = 24,
  label,
  labelClassName,
  className,
  children,
  ...rest
}: SpinnerProps) {
  return (
    <div {...rest} className={classes("spinner -text-center", className)}>
      <Icon name={iconName} className={iconClassName} size={iconSize} />
      {label ? <div className={classes("muted small title", labelClassName)}>{label}</div> : null}
      {children}
    </div>
  );
}
