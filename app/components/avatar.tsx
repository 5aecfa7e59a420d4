/*
 * Draws an avatar as a picture, an icon or a short text, with an optional badge. `sortAuto`
 * assigns an untyped value to one of the three kinds, then `Avatar` draws the first kind that has
 * content. `renderAvatar` is the entry for components that accept an avatar in any form. Elements
 * passed for a part are drawn unchanged, so sizes and class names don't reach them.
 */
import {
  type CSSProperties,
  type HTMLAttributes,
  isValidElement,
  memo,
  type ReactElement,
  type ReactNode,
} from "react";
import { classes, rem } from "@/utils/html-helper";
import { type SkinOptions, skinStyle } from "@/utils/skin";
import { crowdLevel, labelFontSize } from "./avatar-label";
import { renderEmoji } from "./emoji/emoji-text";
import Icon from "./icon";
import Image from "./image";

export interface AvatarProps extends HTMLAttributes<HTMLDivElement> {
  /** An address or an element. */
  image?: string | ReactElement | null;
  icon?: string | ReactElement | null;
  label?: string | ReactElement | null;
  /** Used as the picture, icon or label, depending on its form. */
  auto?: unknown;
  /** Width and height in pixels. */
  size?: number;
  iconSize?: number;
  skin?: string | number | SkinOptions;
  foreColor?: string;
  imageClassName?: string;
  iconClassName?: string;
  /** Shown if the picture can't be loaded; false shows nothing. */
  imageErrorView?: ReactNode;
  badge?: ReactNode;
}

type Content = Pick<AvatarProps, "image" | "icon" | "label">;

/**
 * An empty value decides nothing, while a number, `true` or a plain object clears the icon.
 */
function sortAuto(auto: unknown): Content {
  if (!auto) return {};
  if (typeof auto !== "string") return { icon: isValidElement(auto) ? auto : null };
  if (/^(?:icon|mdi|sprite)-/.test(auto)) return { icon: auto };
  // Only a single UTF-16 unit counts as a label: "许" is drawn as a letter, but "AB" is taken for
  // the address of a picture.
  return auto.length === 1 ? { label: auto } : { image: auto };
}

/**
 * The default view only replaces `undefined`, so false or null passes through and shows nothing.
 */
const AvatarImage = memo(function AvatarImage({
  image,
  className,
  errorView = <Icon name="image-filter-hdr" className="muted" />,
}: {
  image: string | ReactElement;
  className: string | undefined;
  errorView: ReactNode;
}) {
  if (isValidElement(image)) return image;
  // A failed `Image` doesn't try another source, so each address gets its own.
  return (
    <Image key={image} src={image} alt={image} aria-hidden className={className}>
      {errorView}
    </Image>
  );
});

const AvatarIcon = memo(function AvatarIcon({
  icon,
  className,
  size,
}: {
  icon: string | ReactElement;
  className: string | undefined;
  size: number | undefined;
}) {
  if (isValidElement(icon)) return icon;
  return <Icon name={icon} className={className} size={size ?? 0} />;
});

/**
 * The group makes `split` keep the short names, which therefore stand at the odd positions:
 * "A:cry:" becomes "A", ":cry:" and "".
 */
const SHORTNAMES = /(:\w+:)/;

const AvatarLabel = memo(function AvatarLabel({
  label,
  size,
}: {
  label: string | ReactElement;
  size: number | undefined;
}) {
  if (isValidElement(label)) return label;
  // One letter needs no measuring and fills half the avatar: 34 px give letters of 17 px.
  if (label.trim().length <= 1) {
    return (
      <span className="text" style={size ? { fontSize: rem(size / 2) } : undefined}>
        {label}
      </span>
    );
  }
  // Calculated once and used for both the class and the font size, so that the two agree. "王小明"
  // has level 2, which at 34 px gives round(17 × 0.65) = 11.
  const level = crowdLevel(label);
  const pieces = label.split(SHORTNAMES).map((piece, index) => {
    if (index % 2 === 1) return renderEmoji(piece);
    // Empty and blank pieces, such as the one between two adjacent emoji, get no span of their
    // own.
    return piece.trim() ? <span key={index}>{renderEmoji(piece)}</span> : piece;
  });
  return (
    <span
      className={`text crowd-${level}`}
      style={size ? { fontSize: rem(labelFontSize(label, size, level)) } : undefined}
    >
      {pieces}
    </span>
  );
});

const AvatarBadge = memo(function AvatarBadge({ badge }: { badge: ReactNode }) {
  if (isValidElement(badge)) return badge;
  return <div className="label label-sm dock-right dock-top -rounded-full red badge">{badge}</div>;
});

function Avatar({
  image,
  icon,
  label,
  auto,
  size,
  iconSize,
  skin,
  style,
  foreColor,
  className,
  imageClassName,
  iconClassName,
  imageErrorView,
  badge,
  children,
  ...rest
}: AvatarProps) {
  // What `auto` yields replaces the property of the same kind only. With `image` set and
  // "mdi-robot" as `auto`, the picture is still drawn, since it comes first below.
  const content: Content = { image, icon, label, ...sortAuto(auto) };
  const length = size ? rem(size) : undefined;
  // Later entries win: `style` can change the skin's colours, but `size` and `foreColor` override
  // `style`. A size of 0 sets no width or height.
  const drawn: CSSProperties = {
    ...(skin === undefined ? null : (skinStyle(skin) as CSSProperties)),
    ...style,
    ...(length && { width: length, height: length }),
    ...(foreColor && { color: foreColor }),
  };
  // An empty string counts as no content and lets the next kind have its turn. A badge of 0 isn't
  // drawn either.
  return (
    <div
      {...rest}
      className={classes("avatar", className, { "with-badge": Boolean(badge) })}
      style={drawn}
    >
      {content.image ? (
        <AvatarImage image={content.image} className={imageClassName} errorView={imageErrorView} />
      ) : content.icon ? (
        <AvatarIcon icon={content.icon} className={iconClassName} size={iconSize} />
      ) : content.label ? (
        <AvatarLabel label={content.label} size={size} />
      ) : null}
      {badge ? <AvatarBadge badge={badge} /> : null}
      {children}
    </div>
  );
}

const MemoisedAvatar = memo(Avatar);
export default MemoisedAvatar;

/** An avatar as a property of other components. True shows the component's icon. */
export type AvatarContent = string | AvatarProps | ReactElement | boolean | null | undefined;

/**
 * Takes any value, so callers needn't check it first. False, null, an empty string and numbers
 * give null, as does `true` without an icon.
 */
export function renderAvatar(
  avatar: unknown,
  icon?: string | ReactElement | null,
): ReactElement | null {
  if (avatar === true) return icon ? <MemoisedAvatar icon={icon} /> : null;
  if (isValidElement(avatar)) return avatar;
  if (typeof avatar === "string" && avatar !== "") return <MemoisedAvatar auto={avatar} />;
  if (typeof avatar === "object" && avatar !== null) return <MemoisedAvatar {...avatar} />;
  return null;
}
