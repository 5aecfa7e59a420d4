/** The user's categories for groups and the rules for their names. */
import { Chat } from "@/core/im/chat";
import { type ChatCategory, getChatCategories } from "@/core/im/im-chats";
import { lang } from "@/core/lang";
import { getAllUserConfig } from "@/core/profile";

/** Built-in categories that the client fills automatically. */
const SYSTEM_CATEGORIES: ReadonlySet<string> = new Set(["_archived", "_dismissed", "_hidden"]);

export const isSystemCategory = (name: string): boolean => SYSTEM_CATEGORIES.has(name);

/** Returns the categories in list order, or nothing if there is only the default category. */
export const listOwnCategories = (kind = "group"): readonly ChatCategory[] =>
  getChatCategories(kind).flatMap((entry) =>
    entry instanceof Chat || isSystemCategory(entry.id) ? [] : entry,
  );

/** The default category has an empty name and a translated title. */
export const isDefaultCategoryTitle = (name: string): boolean =>
  name !== "" &&
  (name === lang.string("chats.menu.group.default") ||
    name === getAllUserConfig()?.groupsDefaultCategoryName);

/** Returns whether a name is already used, also by a built-in category. */
export const isCategoryNameTaken = (
  name: string,
  categories: readonly Pick<ChatCategory, "id">[],
): boolean =>
  name !== "" &&
  (isSystemCategory(name) ||
    isDefaultCategoryTitle(name) ||
    categories.some(({ id }) => id === name));
