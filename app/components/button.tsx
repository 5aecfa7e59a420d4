/*
 * Draws a button, or a link that looks like one, with an icon, a label and a text for hovering.
 * Both forms share one set of attributes, which is prepared first, and only the element around the
 * content differs.
 */
import {
  type ButtonHTMLAttributes,
  type CSSProperties,
  isValidElement,
  type MouseEvent,
  memo,
  type ReactElement,
  type ReactNode,
  type Ref,
} from "react";
import { classes } from "@/utils/html-helper";
import { type SkinOptions, skinStyle } from "@/utils/skin";
import { type IconContent, renderIcon } from "./icon";
import { pressable } from "./pressable";

export interface ButtonProps
  extends Omit<ButtonHTMLAttributes<HTMLElement>, "type" | "disabled" | "onClick"> {
  icon?: IconContent;
  label?: ReactNode;
  /** Replaces the label while the pointer is over the button. */
  hoverLabel?: ReactNode;
  iconPosition?: "left" | "right";
  skin?: string | number | SkinOptions;
  btnClass?: string;
  /** "a" creates a link. So does `url`, even if it is empty. */
  type?: "button" | "submit" | "reset" | "a";
  url?: string | undefined;
  target?: string;
  disabled?: boolean;
  onClick?: ((event: MouseEvent<HTMLElement>) => unknown) | undefined;
  "data-hint"?: string | undefined;
  ref?: Ref<HTMLElement>;
}

/**
 * Zero is a valid label although it is falsy; an empty string, null and false draw nothing.
 */
const renderLabel = (label: ReactNode, className: string): ReactNode => {
  if (isValidElement(label)) return label;
  return label || label === 0 ? <span className={className}>{label}</span> : null;
};

/**
 * A disabled button gets no native `disabled` attribute, only `aria-disabled`, so clicks still
 * arrive. Cancelling them here also keeps a submit button from sending its form.
 */
const refuse = (event: MouseEvent<HTMLElement>): void => {
  event.preventDefault();
  event.stopPropagation();
};

/** After a menu, the user can continue the text that was begun before. */
const keepFocus = (event: MouseEvent<HTMLElement>): void => event.preventDefault();

function Button(props: ButtonProps): ReactElement {
  const {
    icon,
    label,
    hoverLabel,
    iconPosition = "left",
    skin,
    style,
    btnClass = "btn",
    className,
    type = "button",
    url,
    disabled = false,
    onClick,
    children,
    ref,
    ...rest
  } = props;
  // Without visible words, a screen reader needs another name: `aria-label`, else `data-hint`,
  // else `title`. A hover text alone doesn't count as words.
  const isWordless = !label && !children;
  // `rest` comes first, so the values prepared here win. For a button with a menu, `keepFocus`
  // takes the place of an `onMouseDown` from the caller.
  const shared = {
    ...rest,
    "aria-label":
      rest["aria-label"] ?? (isWordless ? (rest["data-hint"] ?? rest.title) : undefined),
    "aria-disabled": disabled || rest["aria-disabled"],
    className: classes(btnClass, { disabled }, className, {
      "btn-icon": isWordless,
      "has-hover-text": Boolean(hoverLabel),
    }),
    style: { ...(skin === undefined ? null : (skinStyle(skin) as CSSProperties)), ...style },
    onClick: disabled ? refuse : onClick,
    ...(rest["aria-haspopup"] === "menu" && { onMouseDown: keepFocus }),
  };
  const drawnIcon = renderIcon(icon);
  const content = (
    <>
      {iconPosition === "left" && drawnIcon}
      {renderLabel(label, "text")}
      {renderLabel(hoverLabel, "text for-hover")}
      {iconPosition === "right" && drawnIcon}
      {children}
    </>
  );
  // The presence of `url` decides, not its value, so even an undefined `url` creates a link.
  if (type === "a" || "url" in props) {
    // An empty address is left out, because an empty `href` would lead to the current page.
    const href = disabled ? undefined : url || undefined;
    return (
      <a
        {...shared}
        ref={ref as Ref<HTMLAnchorElement>}
        href={href}
        {...pressable({ ...shared, href }, "button")}
      >
        {content}
      </a>
    );
  }
  return (
    <button {...shared} ref={ref as Ref<HTMLButtonElement>} type={type}>
      {content}
    </button>
  );
}

export default memo(Button);
