/** The categories in which people file their groups, and what they may call them. */
import { Chat } from "@/core/im/chat";
import { type ChatCategory, getChatCategories } from "@/core/im/im-chats";
import { lang } from "@/core/lang";
import { getAllUserConfig } from "@/core/profile";

/** Filled by the client itself. */
const SYSTEM_CATEGORIES: ReadonlySet<string> = new Set(["_archived", "_dismissed", "_hidden"]);

export const isSystemCategory = (name: string): boolean => SYSTEM_CATEGORIES.has(name);

/** In the order of the list of groups; nothing as long as there is only the default category. */
export const listOwnCategories = (kind = "group"): readonly ChatCategory[] =>
  getChatCategories(kind).flatMap((entry) =>
    entry instanceof Chat || isSystemCategory(entry.id) ? [] : entry,
  );

/** The default category's own name is empty: it only has a heading. */
export const isDefaultCategoryTitle = (name: string): boolean =>
  name !== "" &&
  (name === lang.string("chats.menu.group.default") ||
    name === getAllUserConfig()?.groupsDefaultCategoryName);

/** Whether the list of groups has a heading with this text, or may get one. */
export const isCategoryNameTaken = (
  name: string,
  categories: readonly Pick<ChatCategory, "id">[],
): boolean =>
  name !== "" &&
  (isSystemCategory(name) ||
    isDefaultCategoryTitle(name) ||
    categories.some(({ id }) => id === name));
