import { createRef } from "react";
import type { LayerCallback } from "@/components/display";
import { confirmOnEnter, showAlert, showModal } from "@/components/modal";
import { addCategory } from "@/core/im/im-server/chat-operations";
import { lang } from "@/core/lang";
import AddCategory, { type AddCategoryHandle } from "./add-category";

export function showAddCategoryDialog(
  onShown?: LayerCallback | null,
): ReturnType<typeof showModal> {
  const form = createRef<AddCategoryHandle>();
  return showModal(
    {
      id: "app-add-category-dialog",
      title: lang.string("chat.menu.addCategory.title"),
      closeButton: false,
      style: { width: 300 },
      content: <AddCategory ref={form} />,
      hotkey: confirmOnEnter,
      onSubmit() {
        const { category, isNewNameExist } = form.current ?? {};
        if (!category?.name) {
          showAlert(lang.string("chats.menu.group.requiredNewName"));
          return false;
        }
        if (isNewNameExist?.()) return false;
        addCategory(category.name);
        return true;
      },
    },
    onShown,
  );
}

export default { show: showAddCategoryDialog };
