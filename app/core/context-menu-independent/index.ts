/** Shows a list of menu items at an event's position. */
import type {
  ContextMenuItem,
  ContextMenuOptions,
  ContextMenuPosition,
  showContextMenu,
} from "@/components/context-menu";

type ShowMenu = typeof showContextMenu;

let showMenu: ShowMenu | undefined;

/** Called by the menu component when it is loaded. */
export function setContextMenuDisplay(show: ShowMenu): void {
  showMenu = show;
}

/** Shows a menu with the menu component. */
export const displayContextMenu: ShowMenu = (...args) => {
  if (!showMenu) throw new Error("This window has no menu component.");
  return showMenu(...args);
};

/** The members of a mouse event that a menu needs. React's events have them, too. */
export type MenuEvent = Pick<
  MouseEvent,
  "clientX" | "clientY" | "target" | "preventDefault" | "stopPropagation"
>;

export interface MenuOptions extends ContextMenuOptions {
  /** Replaces the event's position. */
  position?: ContextMenuPosition;
  /** Prevents the event's default action. Default: true. */
  preventDefault?: boolean;
  /** Stops the event's propagation. Default: true. */
  stopPropagation?: boolean;
  /** Adds items for the link under the pointer. */
  linkTarget?: boolean;
  /** Adds an item that copies the selected text, at the end or "first". */
  copySelect?: boolean | "first";
}

export interface ShownMenuContext {
  event: MenuEvent;
  options?: MenuOptions | undefined;
  /** Called once the menu is positioned. */
  callback?: (() => void) | undefined;
}

/** Clicks by keyboard have no coordinates, so the menu opens at the centre of the element. */
function pointOf({ clientX, clientY, target }: MenuEvent): ContextMenuPosition {
  if (clientX || clientY || !(target instanceof Element)) return { x: clientX, y: clientY };
  const { left, top, width, height } = target.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

/** Shows the items in a menu with the context's name as id and CSS class. */
export function showContextMenuWithItems(
  name: string,
  items: readonly ContextMenuItem[],
  { event, options = {}, callback }: ShownMenuContext,
): void {
  if (items.length === 0) return;
  const {
    copySelect: _copySelect,
    linkTarget: _linkTarget,
    preventDefault = true,
    stopPropagation = true,
    position,
    ...rest
  } = options;
  if (preventDefault) event.preventDefault();
  if (stopPropagation) event.stopPropagation();
  const id = `contextmenu-${name.replaceAll(/[.,]/g, "_")}`;
  displayContextMenu(
    { ...pointOf(event), ...position },
    items,
    { id, className: id, ...rest },
    callback,
  );
}
