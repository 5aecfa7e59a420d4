/** Dialogs that ask the user before a chat or category is changed. */
import { showToast } from "@/components/messager";
import { showAlert, showConfirm, showPrompt } from "@/components/modal";
import { confirmWith } from "@/components/modal/actions";
import { events } from "@/core/events";
import type { Chat } from "@/core/im/chat";
import { chatsStore } from "@/core/im/chats-store";
import { type ChatCategory, isDefaultCategoryTitle, isSystemCategory } from "@/core/im/im-chats";
import {
  createChatWithMembers,
  dismissChat,
  EVENT_CATEGORIES_CHANGED,
  exitChat,
  renameChat,
  setChatCategory,
} from "@/core/im/im-server/chat-operations";
import { lang } from "@/core/lang";
import { getAllUserConfig } from "@/core/profile";

const LONGEST_NAME = 16;

export async function chatRenamePrompt(chat: Chat): Promise<void> {
  const before = chat.name ?? "";
  const placeholder = lang.string("chat.rename.newTitle");
  const answer = await showPrompt(lang.string("chat.rename.title"), before, {
    inputProps: { placeholder, inputProps: { maxLength: LONGEST_NAME } },
  });
  const name = answer.trim();
  // The chat may have been renamed by another member in the meantime.
  if (name && name !== before && name !== chat.name) await renameChat(chat, name);
}

type CategoryHeading = Pick<ChatCategory, "id" | "title">;

const CATEGORIES = {
  contact: {
    categories: "contactsCategories",
    defaultName: "contactsDefaultCategoryName",
    isOfKind: ({ isOne2One }: Chat) => isOne2One,
  },
  group: {
    categories: "groupsCategories",
    defaultName: "groupsDefaultCategoryName",
    isOfKind: ({ isGroupOrSystem }: Chat) => isGroupOrSystem,
  },
} as const;

const kindOf = (type: string) => CATEGORIES[type === "contact" ? "contact" : "group"];

/** Renames the settings of a category. If the new name already exists, its settings are kept. */
function moveCategory(id: string, name: string, key: keyof typeof CATEGORIES): void {
  const settings = getAllUserConfig();
  if (!settings) return;
  const { categories } = CATEGORIES[key];
  const { [id]: moved, ...others } = settings[categories];
  const isFree = moved !== undefined && !Object.hasOwn(others, name);
  settings[categories] = isFree ? { ...others, [name]: moved } : others;
}

/**
 * An empty name restores the original name of the default category. For other categories it is
 * ignored, because it would delete them.
 */
async function askForCategoryName({ id, title }: CategoryHeading): Promise<string> {
  const answer = await showPrompt(lang.string("chats.menu.group.renameTip"), title, {
    onSubmit(value) {
      const given = value.trim();
      const isReserved = isSystemCategory(given) || isDefaultCategoryTitle(given);
      if (!id || given === title || !isReserved) return true;
      showAlert(lang.string("chats.menu.group.existsTip"));
      return false;
    },
  });
  const name = answer.trim();
  return id && !name ? title : name;
}

/**
 * Renames a category. An empty name deletes it and moves its chats to the default category.
 *
 * @param type "contact", or any other value for groups
 * @param newName if missing, the user is asked
 */
export async function renameChatCategory(
  group: CategoryHeading,
  type = "contact",
  newName?: string,
): Promise<void> {
  const { id, title } = group;
  const name = newName ?? (await askForCategoryName(group));
  if (name === title) return;
  const { defaultName, isOfKind } = kindOf(type);
  if (!id) {
    const settings = getAllUserConfig();
    if (settings) settings[defaultName] = name;
    return;
  }
  const chats = chatsStore.queryChats((chat) => isOfKind(chat) && String(chat.category) === id);
  if (chats.length > 0) await setChatCategory(chats, name);
  moveCategory(id, name, type === "contact" ? "contact" : "group");
  if (chats.length === 0) events.emit(EVENT_CATEGORIES_CHANGED);
}

export async function chatExitConfirm(chat: Chat, isOwner = false): Promise<void> {
  if (isOwner && !chat.isDismissed) {
    showToast(lang.string("chat.group.exitTip"), { type: "warning" });
    return;
  }
  const question = lang.format("chat.group.exitConfirm", chat.name);
  const actions = confirmWith(lang.string("chat.group.exit"));
  if (await showConfirm(question, { actions })) await exitChat(chat);
}

export async function chatDismissConfirm(chat: Chat): Promise<void> {
  const question = lang.format("chat.group.dismissConfirm", chat.name);
  const actions = confirmWith(lang.string("chat.group.dismiss"));
  if (await showConfirm(question, { actions })) await dismissChat(chat);
}

/** Asks for the name of a new group. Without a name, no group is created. */
export async function createGroupChat(members: readonly number[]): Promise<Chat | undefined> {
  const answer = await showPrompt(lang.string("chat.create.newChatNameTip"), "", {
    inputProps: { placeholder: lang.string("chat.rename.newTitle") },
    onSubmit(value) {
      if (value.trim()) return true;
      showAlert(lang.string("chat.rename.newTitleRequired"));
      return false;
    },
  });
  const name = answer.trim();
  return name ? createChatWithMembers(members, { name }) : undefined;
}
