/*
 * Shows the dialog in which a group's avatar is edited, and saves the result. The panes of the
 * form report their data through `setAvatarState`, and `submit` reads whatever was reported last.
 * A text avatar is sent directly, whereas a picture is uploaded first and then referred to by its
 * ID.
 */
import type { LayerCallback } from "@/components/display";
import { loadEmoji } from "@/components/emoji";
import { confirmOnEnter, disableModalAction, showModal } from "@/components/modal";
import type { Chat } from "@/core/im/chat";
import { setChatAvatar } from "@/core/im/im-server/chat-operations";
import { uploadGroupPicture } from "@/core/im/im-server/upload-group-picture";
import { lang } from "@/core/lang";
import { perform } from "@/core/server/perform";
import ChatAvatarSettings, { type AvatarState } from "@/views/chats/chat-avatar-settings";
import { submitChange } from "@/views/chats/submit-change";

const ID = "app-chat-avatar-settings-dialog";

export function showChatAvatarSettingsDialog(
  chat: Chat,
  onShown?: LayerCallback | null,
): ReturnType<typeof showModal> {
  // Lives in this closure and not in React, so a change doesn't render the form again. The type
  // stays null until a pane has mounted and reported itself.
  let state: AvatarState = {
    type: null,
    textAvatarData: { customText: "", bgColor: "" },
    imageAvatarData: { imgUrl: "" },
  };
  // Merges the changes, so data of the other type survives. Confirming is disabled while the
  // picture type is active without a picture.
  const setAvatarState = (changes: Partial<AvatarState>): void => {
    state = { ...state, ...changes };
    disableModalAction(ID, "submit", state.type === "image" && !state.imageAvatarData.imgUrl);
  };

  async function submit(): Promise<boolean> {
    const { type, textAvatarData, imageAvatarData } = state;
    if (type === "text")
      return submitChange(() => setChatAvatar(chat, { type, data: textAvatarData }));
    if (type !== "image" || !imageAvatarData.imgUrl) return false;
    const imgId = await perform(() => uploadGroupPicture(imageAvatarData.imgUrl));
    // Without an ID the avatar request is skipped. The picture stays in `state`, so the user can
    // confirm again.
    if (imgId === undefined) return false;
    return submitChange(() => setChatAvatar(chat, { type, data: { imgId } }));
  }
  return showModal(
    {
      id: ID,
      title: lang.string("chat.group.settings.groupAvatar.change"),
      style: { width: 420 },
      // The emoji data is awaited first, because the text pane converts shortnames as soon as it
      // renders.
      async content() {
        await loadEmoji();
        return (
          <ChatAvatarSettings
            key={chat.gid}
            chat={chat}
            getAvatarState={() => state}
            setAvatarState={setAvatarState}
          />
        );
      },
      hotkey: confirmOnEnter,
      onSubmit: submit,
    },
    onShown,
  );
}

export default { show: showChatAvatarSettingsDialog };
