import type { LayerCallback } from "@/components/display";
import { confirmOnEnter, showModal } from "@/components/modal";
import type { Chat } from "@/core/im/chat";
import { toggleChatArchive } from "@/core/im/im-server/chat-operations";
import { lang } from "@/core/lang";
import { submitChange } from "./submit-change";

/** Asks for confirmation, because nobody can write in an archived group. */
export const showChatArchiveDialog = (
  chat: Chat,
  onShown?: LayerCallback | null,
): ReturnType<typeof showModal> =>
  showModal(
    {
      id: "app-chat-archive-dialog",
      closeButton: false,
      content: lang.string("chat.group.archive.alert"),
      hotkey: confirmOnEnter,
      // `true` is explicit, because another member may have archived the group in the meantime.
      onSubmit: () => submitChange(() => toggleChatArchive(chat, true)),
    },
    onShown,
  );

export default { show: showChatArchiveDialog };
