/** The user's categories for groups and the rules for their names. */
import { Chat } from "@/core/im/chat";
import {
  type ChatCategory,
  getChatCategories,
  isDefaultCategoryTitle,
  isSystemCategory,
} from "@/core/im/im-chats";

/** Returns the categories in list order, or nothing if there is only the default category. */
export const listOwnCategories = (kind = "group"): readonly ChatCategory[] =>
  getChatCategories(kind).flatMap((entry) =>
    entry instanceof Chat || isSystemCategory(entry.id) ? [] : entry,
  );

/** Returns whether a name is already used, also by a built-in category. */
export const isCategoryNameTaken = (
  name: string,
  categories: readonly Pick<ChatCategory, "id">[],
): boolean =>
  name !== "" &&
  (isSystemCategory(name) ||
    isDefaultCategoryTitle(name) ||
    categories.some(({ id }) => id === name));
