/*
 * Shows the dialog that files a chat under an existing or a new category. The form holds the
 * choice, and the dialog reads it through a ref at the moment of submitting. `fileChat` then
 * validates the name, translates it to the stored form and sends a request only if the category
 * really changes.
 */
import { createRef } from "react";
import type { LayerCallback } from "@/components/display";
import { confirmOnEnter, showAlert, showModal } from "@/components/modal";
import type { Chat } from "@/core/im/chat";
import { isDefaultCategoryTitle, isSystemCategory } from "@/core/im/im-chats";
import { setChatCategory } from "@/core/im/im-server/chat-operations";
import { lang } from "@/core/lang";
import ChatAddCategory, {
  type CategoryChoice,
  type ChatAddCategoryHandle,
} from "@/views/chats/chat-add-category";
import { submitChange } from "@/views/chats/submit-change";

/**
 * The result tells the modal whether the submission succeeded. An unchanged category counts as
 * success without a request.
 */
function fileChat(chat: Chat, { type, name }: CategoryChoice): boolean | Promise<boolean> {
  const isNew = type === "create";
  if (isNew && name === "") {
    showAlert(lang.string("chats.menu.group.requiredNewName"));
    return false;
  }
  // The form already shows that the name is taken.
  if (isNew && isSystemCategory(name)) return false;
  // The default category is stored as an empty name, so typing its title, such as "默认", results in
  // "". An existing category is taken as picked.
  const category = isNew && isDefaultCategoryTitle(name) ? "" : name;
  // A chat without a category equals one in the default category, hence the fallback to "".
  if (category === (chat.category ?? "")) return true;
  return submitChange(() => setChatCategory(chat, category));
}

export function showChatAddCategoryDialog(
  chat: Chat,
  onShown?: LayerCallback | null,
): ReturnType<typeof showModal> {
  const form = createRef<ChatAddCategoryHandle>();
  return showModal(
    {
      id: "app-chat-add-category-dialog",
      title: lang.string("chats.menu.group.add"),
      closeButton: false,
      style: { width: 400 },
      content: <ChatAddCategory key={chat.gid} ref={form} chat={chat} />,
      hotkey: confirmOnEnter,
      // The ref is null while the form isn't mounted; submitting then yields false.
      onSubmit: () => form.current !== null && fileChat(chat, form.current.category),
    },
    onShown,
  );
}

export default { show: showChatAddCategoryDialog };
