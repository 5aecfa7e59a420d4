/**
 * Context menus by name. A view asks for the menu of "message" or "chat.menu" with what it is about;
 * the items come from every module that has something to offer there.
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
import { createEmojiItems, createLinkItems, linkOf, selectedText } from "./link-menu";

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
  /** The link that the menu is about. */
  url?: string;
  /** In place of the page's selection. */
  selectedText?: string;
  /** Ids of items to leave out; a text holds them between commas. */
  exclude?: string | Iterable<string>;
}

/**
 * What a menu is about. Owners of menus add the members they read:
 * `declare module "@/core/context-menu" { interface MenuContext { chat?: Chat } }`
 */
export interface MenuContext {
  event?: MenuEvent;
  options?: RegistryMenuOptions | undefined;
  url?: string;
  emoji?: string;
  /** For a menu of several names: what holds for one of them only. */
  contexts?: Readonly<Record<string, Partial<MenuContext>>>;
  /** Called once the menu has been placed. */
  callback?: () => void;
  [member: string]: unknown;
}

export interface ContextMenuCreator {
  readonly id: string;
  /** The names of the menus that it serves. */
  readonly match: ReadonlySet<string>;
  readonly items?: readonly MaybeMenuEntry[] | undefined;
  readonly create?:
    | ((context: MenuContext) => readonly MaybeMenuEntry[] | null | undefined)
    | undefined;
  readonly formatter?: (item: ContextMenuItem) => ContextMenuItem;
  /** Its place among the creators of a menu. */
  readonly order?: number;
  readonly extension?: string;
  /** The permission level that extensions need for adding to the same menus. */
  readonly apiLevel?: number;
  /** No divider before its items. */
  readonly skipAddDivider?: boolean;
}

/** Names of menus: a set, a list, or a text with commas between them. */
export type MenuNames = string | Iterable<string>;

export type NewContextMenuCreator = Omit<ContextMenuCreator, "id" | "match"> & {
  readonly id?: string;
  readonly match: MenuNames;
};

/** Extension creators come after all others, whatever order they ask for. */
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

/** A name for several menus, which is then shown or added to as "@alias". */
export function addContextMenuAlias(alias: string, names: MenuNames): void {
  aliases.set(asAlias(alias), splitNames(names));
}

/** The names that an alias, a name or a list of names stands for. */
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

/** Adds to one or several menus and answers with the creator's id; a known id is replaced. */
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

function copySelectionItem(options: RegistryMenuOptions): ContextMenuItem | undefined {
  const text = (options.selectedText ?? selectedText()).trim();
  if (!text) return;
  const [line = ""] = text.split(/\r?\n/);
  const shown = limitStringLength(line, MAX_SHOWN_SELECTION, "...");
  return {
    id: COPY_SELECTED,
    label: lang.format("menu.copy.select", shown),
    icon: "mdi-clipboard-text",
    click: () => void callDesktopService("ui.copySelectText"),
  };
}

/** The items of one menu, with those for a link and for selected text where they are asked for. */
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
    const copyItem = copySelectionItem(options);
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

/** The items of a menu, an alias or several menus; formatted they are ready to be shown. */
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

/** The items that `showContextMenu` would show. */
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

/** The overflow list of the apps bar would close under the menu of one of its entries. */
function holdCollapsedItems(event: MenuEvent): void {
  const target = event.target instanceof Element ? event.target : null;
  const list = target?.closest<HTMLElement>(".collapse-menu-items");
  list?.style.setProperty("display", "block", "important");
}

/** Shows a menu at the event's place; says whether it has any items. */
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
