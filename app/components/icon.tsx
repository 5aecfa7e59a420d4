import { type CSSProperties, type HTMLAttributes, isValidElement, type ReactElement } from "react";
import { classes, rem } from "@/utils/html-helper";

export interface IconProps extends Omit<HTMLAttributes<HTMLElement>, "color"> {
  /**
   * "bell-outline" or "mdi-bell-outline": a glyph of the icon font. "icon-…": a CSS class.
   * "sprite-…": one of the application's own pictures. CSS classes can follow after a space.
   */
  name?: string;
  /** In pixels. Sizes below 12 are multiplied by 12. */
  size?: number;
  color?: string;
  /** With `size`: makes the icon's box as wide and high as the glyph. */
  square?: boolean;
}

function classOfName(name: string): string {
  if (name.startsWith("mdi-")) return `mdi ${name}`;
  if (name.startsWith("icon-")) return name;
  if (name.startsWith("sprite-")) return `${name} icon-sprite`;
  return `mdi mdi-${name}`;
}

function glyphStyle(size: number, color: string, square: boolean): CSSProperties {
  const length = rem(size < 12 ? size * 12 : size);
  return {
    ...(size > 0 && { fontSize: length }),
    ...(color && { color }),
    ...(size > 0 && square && { lineHeight: length, height: length, width: length }),
  };
}

export default function Icon({
  name = "",
  size = 0,
  color = "",
  square = true,
  style,
  className,
  ...rest
}: IconProps) {
  return (
    <i
      aria-hidden={rest["aria-label"] ? undefined : true}
      {...rest}
      className={classes("icon", classOfName(name), className)}
      style={{ ...style, ...glyphStyle(size, color, square) }}
    />
  );
}

/** An icon as a property of other components. */
export type IconContent = string | IconProps | ReactElement | null | undefined | false;

export function renderIcon(icon: unknown, props?: IconProps): ReactElement | null {
  if (isValidElement(icon)) return icon;
  if (typeof icon === "string" && icon !== "") return <Icon {...props} name={icon} />;
  if (typeof icon === "object" && icon !== null) return <Icon {...icon} />;
  return null;
}
