import type { AriaAttributes, AriaRole, KeyboardEvent, MouseEvent } from "react";
import { isComposing } from "./keys";

interface PressableProps<Target> extends AriaAttributes {
  href?: string | undefined;
  role?: AriaRole | undefined;
  tabIndex?: number | undefined;
  className?: string | undefined;
  onClick?: ((event: MouseEvent<Target>) => unknown) | undefined;
  onKeyDown?: ((event: KeyboardEvent<Target>) => unknown) | undefined;
  "data-url"?: string | undefined;
}

/**
 * Returns attributes that make an `a` element without an address accessible by keyboard: role, tab
 * index and key handler. Spread them after the element's own properties. Returns nothing if the
 * element has an address or no handler.
 */
export function pressable<Target extends HTMLElement = HTMLAnchorElement>(
  props: PressableProps<Target>,
  role: AriaRole = "link",
) {
  const { href, onClick, onKeyDown } = props;
  if (href || !(onClick || props["data-url"])) return {};
  return {
    role: props.role ?? role,
    tabIndex: props.tabIndex ?? 0,
    onKeyDown(event: KeyboardEvent<Target>): void {
      onKeyDown?.(event);
      if (event.defaultPrevented || isComposing(event)) return;
      if (event.target !== event.currentTarget || (event.key !== "Enter" && event.key !== " "))
        return;
      event.preventDefault();
      if (!event.repeat && !props["aria-disabled"]) event.currentTarget.click();
    },
  };
}

/** Makes an element focusable if nothing inside it is. */
export function makeReachable(element: HTMLElement | null, role?: AriaRole): void {
  if (!element || element.querySelector("a[href], button, input, select, textarea, [tabindex]"))
    return;
  element.tabIndex = 0;
  if (role) element.setAttribute("role", role);
}
