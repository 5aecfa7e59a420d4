/** Shows a list of menu items at a point or beside an element. */
import {
  type CSSProperties,
  isValidElement,
  type KeyboardEvent,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useRef,
} from "react";
import {
  ClickOutsideWrapper,
  type DisplayLayer,
  type DisplayLayerProps,
  displayGetRef,
  displayHide,
  displayRemove,
  displayShow,
} from "@/components/display";
import ErrorBoundary from "@/components/error-boundary";
import Icon, { type IconContent, renderIcon } from "@/components/icon";
import { pressable } from "@/components/pressable";
import { setContextMenuDisplay } from "@/core/context-menu-independent";
import fuid from "@/utils/fuid";
import { classes } from "@/utils/html-helper";
import { boundsOf, getPageZoom, unzoom } from "@/utils/page-zoom";
import { type Bounds, type MenuDirection, placeMenu } from "./placement";

export interface ContextMenuItem {
  id?: string;
  label?: ReactNode;
  title?: string;
  icon?: IconContent;
  /** Return false to keep the menu open. */
  click?: (item: ContextMenuItem, index: number, event: MouseEvent<HTMLElement>) => unknown;
  url?: string;
  disabled?: boolean;
  hidden?: boolean;
  checked?: boolean;
  type?: string;
  className?: string;
  render?: (item: ContextMenuItem) => ReactNode;
  extraView?: ReactNode;
  /** Aliases of `id`, `click` and `url`, used by file actions. */
  key?: string;
  onClick?: ((event: MouseEvent<HTMLElement>) => unknown) | undefined;
  href?: string;
  /** Other members become attributes, unless their name begins with "_". */
  [attribute: string]: unknown;
}

export type ContextMenuEntry = ContextMenuItem | ReactElement | string;

export interface ContextMenuPosition {
  /** In window coordinates, before zooming. */
  readonly x?: number;
  readonly y?: number;
  readonly direction?: MenuDirection | (string & {});
  readonly triggerElement?: Element | null;
  /** Already measured, as by `getBoundingClientRect()`. */
  readonly triggerElementBounding?: Bounds | null;
  readonly offsetX?: number;
  readonly offsetY?: number;
}

export interface ContextMenuOptions extends DisplayLayerProps {
  menuClassName?: string;
  itemClassName?: string;
  onItemClick?: ContextMenuItem["click"];
  /** Shown below the items. */
  content?: ReactNode;
}

const DIVIDERS = new Set<unknown>(["-", "divider", "separator"]);

/**
 * Recognises both forms: the string "-" and an object whose `type` is "divider".
 */
const isDivider = (entry: ContextMenuEntry): boolean =>
  DIVIDERS.has(typeof entry === "string" ? entry : Reflect.get(entry, "type"));

/**
 * Closes the overflow list of the apps bar, which stays open while one of its entries has a menu.
 */
function releaseCollapsedItems(): void {
  document.querySelector(".collapse-menu-items")?.removeAttribute("style");
}

const attributesOf = (members: Readonly<Record<string, unknown>>) =>
  Object.fromEntries(
    Object.entries(members).filter(([name, value]) => !name.startsWith("_") && value !== undefined),
  );

/**
 * A plain object holds the properties of an icon, and its class name has to be joined with the one
 * for menus. Other forms are left to `renderIcon`.
 */
function renderLeftIcon(icon: IconContent): ReactNode {
  const className = "item-left-icon";
  if (typeof icon !== "object" || icon === null || isValidElement(icon))
    return renderIcon(icon, { className });
  return <Icon {...icon} className={classes(className, icon.className)} />;
}

interface MenuItemProps {
  item: ContextMenuItem;
  className: string | undefined;
  onClick: (event: MouseEvent<HTMLElement>) => void;
}

/**
 * Turns the aliases into `id`, `url` and `click`, the only names the menu reads afterwards. The
 * main names win: with `id` "a" and `key` "b", the id is "a". `onClick` is wrapped because it
 * expects the event as its first argument.
 */
function readItem({ key, onClick, href, ...item }: ContextMenuItem): ContextMenuItem {
  const id = item.id ?? key;
  const url = item.url ?? href;
  const click = item.click ?? (onClick && ((_item, _index, event) => onClick(event)));
  return { ...item, ...(id && { id }), ...(url && { url }), ...(click && { click }) };
}

function MenuItem({ item, className, onClick }: MenuItemProps): ReactNode {
  // The item draws itself completely. Neither the attributes nor the click handler below are
  // attached, so clicking it doesn't close the menu by itself.
  if (item.render) return item.render(item);
  // The names with an underscore are only taken out to keep them from becoming attributes of the
  // link through `rest`.
  const {
    id: _id,
    title,
    label = title,
    icon,
    click: _click,
    url,
    disabled,
    hidden: _hidden,
    checked,
    type: _type,
    className: ownClassName,
    render: _render,
    extraView,
    order: _order,
    ...rest
  } = item;
  // False also makes the item a choice, one that is currently off; only `undefined` means a plain
  // item.
  const isChoice = checked !== undefined;
  // A disabled item doesn't reach `press`, so clicking it leaves the menu open.
  const handleClick = disabled ? (event: MouseEvent) => event.preventDefault() : onClick;
  // The tooltip is only set if there is a separate label, since otherwise the title is already the
  // visible text.
  return (
    <a
      {...attributesOf(rest)}
      title={item.label === undefined ? undefined : title}
      href={disabled ? undefined : url}
      role={isChoice ? "menuitemcheckbox" : "menuitem"}
      {...(isChoice && { "aria-checked": checked })}
      aria-disabled={disabled}
      className={classes("item", className, ownClassName, { disabled: Boolean(disabled) })}
      onClick={handleClick}
      {...pressable(
        { href: disabled ? undefined : url, onClick: handleClick, "aria-disabled": disabled },
        isChoice ? "menuitemcheckbox" : "menuitem",
      )}
    >
      {renderLeftIcon(icon)}
      {isValidElement(label) ? label : <div className="title">{label}</div>}
      {checked && <Icon name="check" />}
      {extraView}
    </a>
  );
}

export interface ContextMenuItemsProps {
  items: readonly ContextMenuEntry[];
  /** Id of the menu's layer, which closes when an item is clicked. */
  layerID: string;
  itemClassName?: string | undefined;
  onItemClick?: ContextMenuItem["click"];
}

export function ContextMenuItems({
  items,
  layerID,
  itemClassName,
  onItemClick,
}: ContextMenuItemsProps) {
  // The handler for the whole menu runs before the item's own, whose result replaces the first
  // one. False from `onItemClick` therefore keeps the menu open only for items without `click`. A
  // promise isn't false, so an asynchronous handler closes the menu at once.
  const press = (item: ContextMenuItem, index: number, event: MouseEvent<HTMLElement>) => {
    let result = onItemClick?.(item, index, event);
    if (item.click) {
      releaseCollapsedItems();
      result = item.click(item, index, event);
    }
    if (result === false) return;
    releaseCollapsedItems();
    displayRemove(layerID);
  };
  return items.map((entry, index) => {
    if (isValidElement(entry)) return entry;
    const item = typeof entry === "string" ? { label: entry } : readItem(entry as ContextMenuItem);
    // Hidden entries and dividers count as well: in "A", "-", "B" the last entry has index 2, and
    // that is what the handlers get.
    const key = item.id ?? index;
    if (item.hidden) return null;
    // Checks the original entry, because a string has already been turned into an item with a
    // label. Coming after the check for `hidden`, it lets dividers be hidden, too.
    if (isDivider(entry)) {
      return <hr key={key} className={classes("divider", item.className)} />;
    }
    return (
      // Extensions add items, too. One that can't be drawn must not take the others with it.
      <ErrorBoundary key={key} fallbackComponent={null}>
        <MenuItem
          item={item}
          className={itemClassName}
          onClick={(event) => press(item, index, event)}
        />
      </ErrorBoundary>
    );
  });
}

/** Whether an entry is an element instead of a menu item. */
const isView = (entry: ContextMenuEntry): boolean =>
  isValidElement(entry) || (typeof entry === "object" && Boolean(Reflect.get(entry, "render")));

/** Reports size changes, for example when an item's content is loaded later. */
function SizeWatch({ onChange }: { onChange: () => void }) {
  const mark = useRef<HTMLSpanElement>(null);
  const tell = useEffectEvent(onChange);
  useEffect(() => {
    // The mark itself is hidden and has no size; it only serves to find the list that it stands
    // in.
    const list = mark.current?.parentElement;
    if (!list) return undefined;
    // An observer also reports once when it begins, so the menu is placed again soon after it
    // appears.
    const observer = new ResizeObserver(() => tell());
    observer.observe(list);
    return () => observer.disconnect();
  }, []);
  return <span ref={mark} hidden />;
}

/**
 * `current` is -1 while the menu itself has the focus. With 4 items, ArrowDown then gives 0 and
 * ArrowUp gives 3; from the ends, ArrowUp at 0 leads to 3 and ArrowDown at 3 to 0.
 */
const STEPS: Readonly<Record<string, (current: number, count: number) => number>> = {
  ArrowDown: (current, count) => (current + 1) % count,
  ArrowUp: (current, count) => (current <= 0 ? count : current) - 1,
  Home: () => 0,
  End: (_, count) => count - 1,
};

/** Arrow keys move between items, unless a control inside the menu handles them. */
function handleMenuKey(event: KeyboardEvent<HTMLElement>): void {
  const step = STEPS[event.key];
  const { target, currentTarget } = event;
  if (!step || event.defaultPrevented || !(target instanceof HTMLElement)) return;
  // Collected at each key press, so items that have been added or disabled since are taken into
  // account.
  const items = [
    ...currentTarget.querySelectorAll<HTMLElement>("[role^=menuitem]:not([aria-disabled=true])"),
  ];
  const current = items.indexOf(target);
  // A focused element that is neither an item nor the menu, such as a text field in the content,
  // keeps its arrow keys. An empty list has to stop here, as the steps divide by the count.
  if (items.length === 0 || (current < 0 && target !== currentTarget)) return;
  event.preventDefault();
  items[step(current, items.length)]?.focus();
}

/** @param callback called once the menu is positioned */
export function showContextMenu(
  position: ContextMenuPosition,
  items: readonly ContextMenuEntry[],
  options: ContextMenuOptions = {},
  callback?: (() => void) | null,
): ReturnType<typeof displayShow> {
  if (!position) throw new Error("Position is not defined to show the popover.");
  // The new id is written into the caller's object, so using the same object again addresses the
  // same layer.
  options.id ||= fuid();
  const { id } = options;
  const { menuClassName, itemClassName, onItemClick, content, className, style, ...layer } =
    options;
  // The layer's styles are in zoomed page pixels, so window coordinates are divided first: x 300
  // at a zoom of 1.5 becomes 200. The final zero also replaces a result that isn't a number.
  const zoom = getPageZoom();
  const x = (position.x ?? 0) / zoom || 0;
  const y = (position.y ?? 0) / zoom || 0;
  const room = { width: window.innerWidth / zoom, height: window.innerHeight / zoom };

  // Needs the rendered box, as the corner depends on its size. Bounds that the caller has measured
  // take precedence over the trigger element and still have to be divided by the zoom.
  const place = (shown: DisplayLayer, then?: (() => void) | null) => {
    const box = shown.displayElement;
    if (!box) return;
    const { triggerElement, triggerElementBounding } = position;
    const { left, top } = placeMenu({
      x,
      y,
      size: boundsOf(box),
      direction: position.direction,
      trigger: triggerElementBounding
        ? unzoom(triggerElementBounding)
        : triggerElement && boundsOf(triggerElement),
      offset: { x: (position.offsetX ?? 0) / zoom, y: (position.offsetY ?? 0) / zoom },
      window: room,
    });
    const isMoved = left !== x || top !== y;
    const visible = { opacity: 1, pointerEvents: "auto" } as const;
    // Position and visibility change in the same update, and `then` runs after it.
    shown.setStyle({ ...(isMoved && { left, top }), ...visible }, () => then?.());
  };

  // Looks the layer up again, because a size change can be reported when the menu is already
  // hidden or gone. The callback isn't passed, since it is meant for the first placement only.
  const placeAgain = () => {
    const shown = displayGetRef(id);
    if (shown?.isShow) place(shown);
  };

  // One entry with an icon is enough to give the whole list the class. Strings are skipped because
  // `Reflect.get` throws for anything but an object.
  const hasIcons = items.some((entry) => typeof entry === "object" && Reflect.get(entry, "icon"));
  // Foreign content may contain more than menu items, so the list then loses the role "menu", and
  // its size is watched.
  const hasViews = Boolean(content) || items.some(isView);
  const list = (
    <ClickOutsideWrapper
      role={hasViews || items.length === 0 ? undefined : "menu"}
      className={classes("list dropdown-menu", menuClassName, { "has-icon-left": hasIcons })}
      onClickOutside={releaseCollapsedItems}
    >
      <ContextMenuItems
        items={items}
        layerID={id}
        itemClassName={itemClassName}
        onItemClick={onItemClick}
      />
      {content}
      {hasViews && <SizeWatch onChange={placeAgain} />}
    </ClickOutsideWrapper>
  );

  // The menu starts at the bare point, limited to the window's size, and moves once it has been
  // measured. The caller's style can override all of this.
  const boxStyle: CSSProperties = {
    maxWidth: room.width,
    maxHeight: room.height,
    left: x,
    top: y,
    ...style,
  };
  // Options in `layer` can replace the three defaults before them, for instance the key handler,
  // but not the members that follow.
  return displayShow(
    {
      backdropClassName: "clean",
      animation: false,
      onKeyDown: handleMenuKey,
      ...layer,
      className: classes("contextmenu layer -rounded", className),
      style: boxStyle,
      content: list,
      plugName: "contextmenu",
    },
    // The items are only rendered after this update, even if the menu was open already.
    (shown) => shown.setStyle(null, () => place(shown, callback)),
  );
}

// Takes effect on import: from then on, `context-menu-independent` holds this function.
setContextMenuDisplay(showContextMenu);

const ContextMenu = { show: showContextMenu, hide: displayHide, remove: displayRemove };
export default ContextMenu;
