/** Shows a ready list of menu items at the place of an event. */
import type {
  ContextMenuItem,
  ContextMenuOptions,
  ContextMenuPosition,
  showContextMenu,
} from "@/components/context-menu";

type ShowMenu = typeof showContextMenu;

let showMenu: ShowMenu | undefined;

/** Called by the menu component when it loads. */
export function setContextMenuDisplay(show: ShowMenu): void {
  showMenu = show;
}

/** The UI kit's menu. */
export const displayContextMenu: ShowMenu = (...args) => {
  if (!showMenu) throw new Error("This window has no menu component.");
  return showMenu(...args);
};

/** What a menu needs of a mouse event, the page's own or a component's. */
export type MenuEvent = Pick<
  MouseEvent,
  "clientX" | "clientY" | "target" | "preventDefault" | "stopPropagation"
>;

export interface MenuOptions extends ContextMenuOptions {
  /** In place of the event's point. */
  position?: ContextMenuPosition;
  /** False keeps the event's default action. */
  preventDefault?: boolean;
  /** False lets the event go on to the elements around. */
  stopPropagation?: boolean;
  /** Add items for the link that the event points at. */
  linkTarget?: boolean;
  /** Add an item that copies the selected text, at the end or "first". */
  copySelect?: boolean | "first";
}

export interface ShownMenuContext {
  event: MenuEvent;
  options?: MenuOptions | undefined;
  /** Called once the menu has been placed. */
  callback?: (() => void) | undefined;
}

/** A click from the keyboard has no point: its menu opens at the middle of what was pressed. */
function pointOf({ clientX, clientY, target }: MenuEvent): ContextMenuPosition {
  if (clientX || clientY || !(target instanceof Element)) return { x: clientX, y: clientY };
  const { left, top, width, height } = target.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

/** Shows the items under the name's own id and class. */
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
