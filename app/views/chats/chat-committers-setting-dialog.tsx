import { createRef } from "react";
import type { LayerCallback } from "@/components/display";
import type { Chat } from "@/core/im/chat";
import { lang } from "@/core/lang";
import ChatCommittersSetting, {
  type ChatCommittersSettingHandle,
  type Committers,
} from "./chat-committers-setting";
import { showGroupFormDialog } from "./group-form-dialog";

/** Lets an admin choose who can write in a group. The caller saves the choice. */
export function showChatCommittersSettingDialog(
  chat: Chat,
  onSubmit?: ((chat: Chat, committers: Committers) => unknown) | null,
  onShown?: LayerCallback | null,
): ReturnType<typeof showGroupFormDialog> {
  const form = createRef<ChatCommittersSettingHandle>();
  return showGroupFormDialog(
    {
      id: "app-chat-committers-setting-dialog",
      title: lang.format("chat.committers.setCommittersFormat", chat.name),
      renderForm: (disableConfirmBtn) => (
        <ChatCommittersSetting
          key={chat.gid}
          ref={form}
          chat={chat}
          disableConfirmBtn={disableConfirmBtn}
        />
      ),
      submit: () => form.current && onSubmit?.(chat, form.current.getCommitters()),
    },
    onShown,
  );
}

export default { show: showChatCommittersSettingDialog };
