/** The user's groups, sorted into categories. */

import type { Chat } from "@/core/im/chat";
import type { ChatOrder } from "@/core/im/chat-helper";
import { chatsStore } from "@/core/im/chats-store";
import { lang } from "@/core/lang";
import { getAllUserConfig, getCurrentUser } from "@/core/profile";
import type { CategorySetting, UserConfig } from "@/core/profile/user-config";
import { timeSequence } from "@/utils/fuid";

type Categories = Readonly<Record<string, CategorySetting>>;

export interface ChatCategory extends CategorySetting {
  /** Name of the category. Empty for the default one. */
  readonly id: string;
  readonly title: string;
  readonly list: readonly Chat[];
  /** A built-in category that contains chats. */
  readonly system?: boolean;
}

const DEFAULT = "";
const ARCHIVED = "_archived";
const DISMISSED = "_dismissed";

/** Built-in categories come last, in this order, unless the user has moved them. */
const SYSTEM: readonly string[] = [ARCHIVED, DISMISSED];

/** Names of categories that the client fills automatically. Older clients also had hidden chats. */
const RESERVED: ReadonlySet<string> = new Set([...SYSTEM, "_hidden"]);

export const isSystemCategory = (name: string): boolean => RESERVED.has(name);

/** The default category has an empty name and a translated title. */
export const isDefaultCategoryTitle = (name: string): boolean =>
  name !== "" &&
  (name === lang.string("chats.menu.group.default") ||
    name === getAllUserConfig()?.groupsDefaultCategoryName);

const LAST_ORDERS = { from: 99_999_999_999_989, to: 99_999_999_999_999 };

const TITLES = {
  [DEFAULT]: "chats.menu.group.default",
  [ARCHIVED]: "chat.group.archived",
  [DISMISSED]: "chats.menu.group.dismissed",
} as const;

const hasTitle = (id: string): id is keyof typeof TITLES => Object.hasOwn(TITLES, id);

const find = (categories: Categories, id: string): CategorySetting | undefined =>
  Object.hasOwn(categories, id) ? categories[id] : undefined;

function orderForNew(id: string, stored: Categories): number {
  if (id === DEFAULT) return 1;
  if (id === ARCHIVED) return (find(stored, DISMISSED)?.order ?? LAST_ORDERS.from + 1) - 1;
  if (id === DISMISSED) return (find(stored, ARCHIVED)?.order ?? LAST_ORDERS.to - 1) + 1;
  return timeSequence();
}

const categoryOf = (chat: Chat): string => {
  if (chat.isDismissed) return DISMISSED;
  return chat.isArchived ? ARCHIVED : chat.category || DEFAULT;
};

function titleOf(id: string, settings: UserConfig, isInUse: boolean): string {
  if (id === DEFAULT && isInUse && settings.groupsDefaultCategoryName) {
    return settings.groupsDefaultCategoryName;
  }
  return hasTitle(id) ? lang.string(TITLES[id]) : id;
}

const isUnmoved = ({ id, order = 0 }: ChatCategory): boolean =>
  SYSTEM.includes(id) && order >= LAST_ORDERS.from && order <= LAST_ORDERS.to;

function compareCategories(a: ChatCategory, b: ChatCategory): number {
  const unmoved = Number(isUnmoved(a)) - Number(isUnmoved(b));
  if (unmoved !== 0) return unmoved;
  if (isUnmoved(a)) return SYSTEM.indexOf(a.id) - SYSTEM.indexOf(b.id);
  return (a.order ?? 0) - (b.order ?? 0) || (a.id > b.id ? -1 : 1);
}

/**
 * Groups chats by category and keeps their order. Returns undefined if there is only the default
 * category, because it needs no heading.
 */
function groupByCategory(chats: readonly Chat[], settings: UserConfig): ChatCategory[] | undefined {
  const lists = new Map<string, Chat[]>();
  for (const chat of chats) {
    const id = categoryOf(chat);
    const list = lists.get(id);
    if (list) list.push(chat);
    else lists.set(id, [chat]);
  }
  let stored: Categories = settings.groupsCategories;
  const isPlain = lists.size === 1 && lists.has(DEFAULT);
  if (isPlain && Object.keys(stored).length === 1) return undefined;

  const known = stored;
  for (const id of lists.keys()) {
    if (find(stored, id)) continue;
    const order = orderForNew(id, known);
    stored = { ...stored, [id]: { order, key: order } };
  }
  if (stored !== known) settings.complete("ui.chat.groups.categories", stored);

  return Object.entries(stored)
    .map(([id, setting]): ChatCategory => {
      const list = lists.get(id);
      const title = titleOf(id, settings, list !== undefined);
      const isSystem = list !== undefined && SYSTEM.includes(id);
      return { ...setting, id, title, list: list ?? [], ...(isSystem && { system: true }) };
    })
    .sort(compareCategories);
}

/**
 * Returns the groups as a list. If `grouping` is "category", returns them in the user's categories.
 */
export function getGroupsChats(
  sortRules?: ChatOrder | false,
  grouping?: false | "",
  onlyMine?: boolean,
  includeReadonly?: boolean,
): Chat[];
export function getGroupsChats(
  sortRules?: ChatOrder | false,
  grouping?: string | boolean,
  onlyMine?: boolean,
  includeReadonly?: boolean,
): Chat[] | ChatCategory[];
export function getGroupsChats(
  sortRules: ChatOrder | false = "recentFirst",
  grouping: string | boolean = false,
  onlyMine = false,
  includeReadonly = true,
): Chat[] | ChatCategory[] {
  const user = getCurrentUser();
  if (!user) return [];
  const chats = chatsStore.getGroupsChats(sortRules, onlyMine, includeReadonly);
  if (grouping !== "category") return chats;
  return groupByCategory(chats, user.config) ?? chats;
}

const isCategory = (entry: Chat | ChatCategory): entry is ChatCategory => "list" in entry;

/** Returns the entries for dialogs that move a chat to a category. */
export function getChatCategories(kind = "contact"): (Chat | ChatCategory)[] {
  if (kind === "contact") return chatsStore.getPrivateChats();
  return kind === "group" ? getGroupsChats("default", "category").filter(isCategory) : [];
}

const imChats = { getGroupsChats, getChatCategories };
export default imChats;
