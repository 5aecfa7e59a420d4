import { createRef } from "react";
import type { LayerCallback } from "@/components/display";
import type { Chat } from "@/core/im/chat";
import type { ChatGroupSettings as Settings } from "@/core/im/im-server/chat-operations";
import { lang } from "@/core/lang";
import ChatGroupSettings, { type ChatGroupSettingsHandle } from "@/views/chats/chat-group-settings";
import { showGroupFormDialog } from "@/views/chats/group-form-dialog";

/** Lets an admin change the settings of a group. The caller saves them. */
export function showChatGroupSettingsDialog(
  chat: Chat,
  onSubmit?: ((chat: Chat, settings: Settings) => unknown) | null,
  onShown?: LayerCallback | null,
): ReturnType<typeof showGroupFormDialog> {
  const form = createRef<ChatGroupSettingsHandle>();
  return showGroupFormDialog(
    {
      id: "app-chat-group-settings-dialog",
      title: lang.string("chat.group.settings"),
      renderForm: (disableConfirmBtn) => (
        <ChatGroupSettings
          key={chat.gid}
          ref={form}
          chat={chat}
          disableConfirmBtn={disableConfirmBtn}
        />
      ),
      submit: () => form.current && onSubmit?.(chat, form.current.getSettings()),
    },
    onShown,
  );
}

export default { show: showChatGroupSettingsDialog };
