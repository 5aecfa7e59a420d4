/**
 * Registry of context menus. A view shows a menu by its name, such as "message" or "chat.menu". Any
 * module can add items to it.
 */
import type { ContextMenuItem as ShownMenuItem } from "@/components/context-menu";
import {
  type MenuEvent,
  type MenuOptions,
  showContextMenuWithItems,
} from "@/core/context-menu-independent";
import { lang } from "@/core/lang";
import { callDesktopService, hasDesktopService } from "@/utils/desktop-services";
import { isExtensionAvailable, registerExtensionAPI } from "@/utils/extension-runtime";
import fuid from "@/utils/fuid";
import { isWebAddress } from "@/utils/html-helper";
import { briefForLog } from "@/utils/log-brief";
import { limitStringLength } from "@/utils/string-helper";
import {
  type ContextMenuItem,
  formatContextMenuItems,
  idOf,
  type MaybeMenuEntry,
  tryAddDividerItem,
} from "./items";
import { createEmojiItems, createLinkItems, linkOf, selectedText, targetOf } from "./link-menu";

export { displayContextMenu, type MenuEvent } from "@/core/context-menu-independent";
export {
  type ContextMenuEntry,
  type ContextMenuItem,
  formatContextMenuItems,
  isDividerItem,
  type MaybeMenuEntry,
  type MenuLabels,
  tryAddDividerItem,
  tryRemoveLastDivider,
} from "./items";

export interface RegistryMenuOptions extends MenuOptions {
  /** The link that the menu belongs to. */
  url?: string;
  /** Replaces the page's selected text. */
  selectedText?: string;
  /** Ids of items to omit; several ids in a text are separated by commas. */
  exclude?: string | Iterable<string>;
}

/**
 * Context of a menu. Modules that own menus add the members they need:
 * `declare module "@/core/context-menu" { interface MenuContext { chat?: Chat } }`
 */
export interface MenuContext {
  event?: MenuEvent;
  options?: RegistryMenuOptions | undefined;
  url?: string;
  emoji?: string;
  /** Additional context for single menus, if several are combined. */
  contexts?: Readonly<Record<string, Partial<MenuContext>>>;
  /** Called once the menu is positioned. */
  callback?: () => void;
  [member: string]: unknown;
}

export interface ContextMenuCreator {
  readonly id: string;
  /** Names of the menus that the creator adds items to. */
  readonly match: ReadonlySet<string>;
  readonly items?: readonly MaybeMenuEntry[] | undefined;
  readonly create?:
    | ((context: MenuContext) => readonly MaybeMenuEntry[] | null | undefined)
    | undefined;
  readonly formatter?: (item: ContextMenuItem) => ContextMenuItem;
  /** Position among the creators of a menu. */
  readonly order?: number;
  readonly extension?: string;
  /** Permission level that extensions need to add items to the same menus. */
  readonly apiLevel?: number;
  /** Omits the divider before the items. */
  readonly skipAddDivider?: boolean;
}

/** Names of menus as a list, or as a text separated by commas. */
export type MenuNames = string | Iterable<string>;

export type NewContextMenuCreator = Omit<ContextMenuCreator, "id" | "match"> & {
  readonly id?: string;
  readonly match: MenuNames;
};

/** Items of extensions always come last. */
const EXTENSION_ORDER = Number.MAX_SAFE_INTEGER / 2;
const MAX_SHOWN_SELECTION = 20;
const COPY_SELECTED = "copy-selected-text";

const creators = new Map<string, ContextMenuCreator>();
const aliases = new Map<string, readonly string[]>();

const splitNames = (names: MenuNames): string[] =>
  (typeof names === "string" ? names.split(",") : [...names])
    .map((name) => name.trim())
    .filter((name) => name !== "");

const asAlias = (alias: string): string => (alias.startsWith("@") ? alias : `@${alias}`);

/** Defines an alias for several menus, which is used as "@alias". */
export function addContextMenuAlias(alias: string, names: MenuNames): void {
  aliases.set(asAlias(alias), splitNames(names));
}

/** Resolves aliases to the names of their menus. */
export const resolveMenuNames = (target: MenuNames): readonly string[] =>
  (typeof target === "string" ? aliases.get(target) : undefined) ?? splitNames(target);

function addCreator(creator: NewContextMenuCreator): string {
  const id = creator.id ?? fuid();
  const match = new Set(splitNames(creator.match));
  creators.set(id, { ...creator, id, match });
  if (creator.apiLevel !== undefined) {
    for (const name of match) {
      registerExtensionAPI({
        name: `contextmenu.addContextMenuCreator.${name}`,
        type: "host",
        level: creator.apiLevel,
      });
    }
  }
  return id;
}

type CreatorOptions = Omit<NewContextMenuCreator, "match" | "items" | "create">;

const isCreatorRecord = (value: unknown): value is NewContextMenuCreator =>
  typeof value === "object" && value !== null && "match" in value;

/**
 * Adds a creator to one or several menus and returns its id. Replaces a creator with the same id.
 */
export function addContextMenuCreator(creator: NewContextMenuCreator): string;
export function addContextMenuCreator(creators: readonly NewContextMenuCreator[]): string[];
export function addContextMenuCreator(alias: `@${string}`, names: string): string;
export function addContextMenuCreator(
  match: MenuNames,
  itemsOrCreate: ContextMenuCreator["items"] | ContextMenuCreator["create"],
  options?: CreatorOptions,
): string;
export function addContextMenuCreator(
  matchOrCreator: MenuNames | NewContextMenuCreator | readonly NewContextMenuCreator[],
  itemsOrCreate?: ContextMenuCreator["items"] | ContextMenuCreator["create"] | string,
  options?: CreatorOptions,
): string | string[] {
  if (isCreatorRecord(matchOrCreator)) return addCreator(matchOrCreator);
  if (Array.isArray(matchOrCreator)) return matchOrCreator.map(addCreator);
  const match = matchOrCreator as MenuNames;
  if (typeof match === "string" && match.startsWith("@")) {
    addContextMenuAlias(match, typeof itemsOrCreate === "string" ? itemsOrCreate : "");
    return match;
  }
  return addCreator({
    ...options,
    match,
    ...(typeof itemsOrCreate === "function" && { create: itemsOrCreate }),
    ...(Array.isArray(itemsOrCreate) && { items: itemsOrCreate }),
  });
}

export const removeContextMenuCreator = (id: string): boolean => creators.delete(id);

export const getContextMenuCreator = (id: string): ContextMenuCreator | undefined =>
  creators.get(id);

export const isCreatorMatch = (creator: ContextMenuCreator, name: string): boolean =>
  creator.match.has(name);

function itemsOfCreator(creator: ContextMenuCreator, context: MenuContext): MaybeMenuEntry[] {
  if (creator.extension && !isExtensionAvailable(creator.extension)) {
    console.warn(
      `Cannot get menu items from creator, because the extension of creator "${creator.extension}" is not available.`,
    );
    return [];
  }
  const { formatter } = creator;
  const items = [...(creator.items ?? []), ...(creator.create?.(context) ?? [])];
  return formatter
    ? items.map((item) => (typeof item === "object" && item ? formatter(item) : item))
    : items;
}

function itemsOfName(name: string, context: MenuContext): MaybeMenuEntry[] {
  const matching = [...creators.values()]
    .filter((creator) => isCreatorMatch(creator, name))
    .map((creator, index) => ({
      creator,
      place: (creator.order ?? index) + (creator.extension ? EXTENSION_ORDER : 0),
    }))
    .sort((a, b) => a.place - b.place);
  const items: MaybeMenuEntry[] = [];
  for (const { creator } of matching) {
    const own = itemsOfCreator(creator, context);
    if (own.length === 0) continue;
    if (!creator.skipAddDivider) tryAddDividerItem(items);
    items.push(...own);
  }
  return items;
}

/** Copies the selection with its format, also that of a child window. */
function copySelection(context: MenuContext): void {
  const page = targetOf(context)?.ownerDocument ?? document;
  if (page === document) void callDesktopService("ui.copySelectText");
  else page.execCommand("copy");
}

function copySelectionItem(context: MenuContext): ContextMenuItem | undefined {
  const text = (context.options?.selectedText ?? selectedText(context)).trim();
  if (!text) return;
  const [line = ""] = text.split(/\r?\n/);
  const shown = limitStringLength(line, MAX_SHOWN_SELECTION, "...");
  return {
    id: COPY_SELECTED,
    label: lang.format("menu.copy.select", shown),
    icon: "mdi-clipboard-text",
    click: () => copySelection(context),
  };
}

/**
 * Returns the items of a menu. Adds items for a link and for selected text if the context contains
 * them.
 */
function collectItems(
  name: string,
  context: MenuContext,
  earlier: readonly MaybeMenuEntry[],
): MaybeMenuEntry[] {
  const { event, options = {} } = context;
  const url = event && options.linkTarget && name !== "link" ? linkOf(context) : "";
  const linkItems = isWebAddress(url) ? itemsOfName("link", { ...context, url }) : [];
  const ownItems = itemsOfName(name, context);
  const items = [...linkItems];
  if (ownItems.length > 0) tryAddDividerItem(items);
  items.push(...ownItems);

  const hasCopyItem = [...earlier, ...items].some((entry) => idOf(entry) === COPY_SELECTED);
  const offersCopy = options.copySelect && hasDesktopService("ui.copySelectText");
  if (offersCopy && !hasCopyItem && linkItems.length < 3) {
    const copyItem = copySelectionItem(context);
    if (copyItem && options.copySelect === "first") items.unshift(copyItem);
    else if (copyItem) tryAddDividerItem(items).push(copyItem);
  }

  const excluded = new Set(splitNames(options.exclude ?? []));
  return items.filter((entry) => entry && !excluded.has(idOf(entry) ?? ""));
}

function collectItemsOfNames(names: readonly string[], context: MenuContext): MaybeMenuEntry[] {
  const items: MaybeMenuEntry[] = [];
  let hasLinkItems = false;
  for (const name of names) {
    const own = { ...context, ...context.contexts?.[name] };
    const options: RegistryMenuOptions = { ...own.options };
    if (hasLinkItems) options.linkTarget = false;
    hasLinkItems ||= Boolean(options.linkTarget);
    const added = collectItems(name, { ...own, options }, items);
    if (added.length > 0) tryAddDividerItem(items);
    items.push(...added);
  }
  return items;
}

/** Returns the items of one or several menus. If formatted, they can be shown directly. */
export function getMenuItemsForContext(
  target: MenuNames,
  context?: MenuContext,
  format?: true,
): ShownMenuItem[];
export function getMenuItemsForContext(
  target: MenuNames,
  context: MenuContext,
  format: boolean,
): MaybeMenuEntry[];
export function getMenuItemsForContext(
  target: MenuNames,
  context: MenuContext = {},
  format = true,
): MaybeMenuEntry[] {
  const names = resolveMenuNames(target);
  const [only] = names;
  const items =
    only !== undefined && names.length === 1
      ? collectItems(only, { ...context, ...context.contexts?.[only] }, [])
      : collectItemsOfNames(names, context);
  return format ? formatContextMenuItems(items) : items;
}

const isEvent = (value: MenuContext | MenuEvent): value is MenuEvent =>
  "clientX" in value && typeof value.clientX === "number";

function readContext(
  contextOrEvent: MenuContext | MenuEvent | null | undefined,
): MenuContext & { event: MenuEvent } {
  if (!contextOrEvent) throw new Error("Context must be set.");
  const context: MenuContext = isEvent(contextOrEvent) ? { event: contextOrEvent } : contextOrEvent;
  const { event } = context;
  if (!event) throw new Error("Context and context.event must be set.");
  return { ...context, event };
}

/** Returns the items that `showContextMenu` would show. */
export function getContextMenuItems(
  target: MenuNames,
  contextOrEvent: MenuContext | MenuEvent | null | undefined,
): ShownMenuItem[] {
  const context = readContext(contextOrEvent);
  const items = getMenuItemsForContext(target, context);
  console.collapse("ContextMenu", "greenBgLight", splitNames(target).join(","), "greenPale");
  if (typeof target === "string" && aliases.has(target)) console.log("alias", target);
  console.log("context", briefForLog(context));
  console.log("items", briefForLog(items));
  console.groupEnd();
  return items;
}

/** Keeps the overflow list of the apps bar open while one of its entries has a menu. */
function holdCollapsedItems(event: MenuEvent): void {
  const target = event.target instanceof Element ? event.target : null;
  const list = target?.closest<HTMLElement>(".collapse-menu-items");
  list?.style.setProperty("display", "block", "important");
}

/** Shows a menu at the event's position. Returns false if it has no items. */
export function showContextMenu(
  target: MenuNames,
  contextOrEvent: MenuContext | MenuEvent | null | undefined,
): boolean {
  const context = readContext(contextOrEvent);
  const name = splitNames(target).join(",").replace(/^@/, "");
  if (name === "ext.apps.navbar" || name === "ext.apps.navbarKanvo") {
    holdCollapsedItems(context.event);
  }
  const items = getContextMenuItems(target, context);
  const nothing = { label: lang.string("common.noAvailableActions"), disabled: true };
  const { url: _url, selectedText: _text, exclude: _exclude, ...options } = context.options ?? {};
  showContextMenuWithItems(name, items.length > 0 ? items : [nothing], { ...context, options });
  return items.length > 0;
}

addContextMenuCreator([
  { match: "link", create: createLinkItems },
  { match: "emoji", create: createEmojiItems },
]);

/** For the developer console. */
Object.assign(globalThis, { $contextMenuCreators: creators });
