/*
 * Pane for a picture avatar, with a preview and a file input. A chosen file is read, decoded and
 * passed to the cropper, whose result becomes `imgUrl`. An effect reports that value to the
 * dialog, which uploads it on confirmation.
 */
import { type ChangeEvent, useEffect, useState } from "react";
import Icon from "@/components/icon";
import { showToast } from "@/components/messager";
import { fileToBase64 } from "@/utils/file-helper";
import { toBitmap } from "@/utils/vector-picture";
import { ChatAvatarCommon } from "@/views/chats/chat-avatar";
import { AVATAR_SIZE, type AvatarPaneProps } from "@/views/chats/chat-avatar-settings/avatar-state";
import { showImgCropperDialog } from "@/views/common/cropper-dialog";
import useLang from "@/views/common/use-lang";

/** Lets the user choose a picture from this computer and crop it to a circle. */
export default function ChatImageAvatarSettings({
  chat,
  getAvatarState,
  setAvatarState,
}: AvatarPaneProps) {
  const [lang] = useLang();
  // Starts with what the dialog holds, so a picture that was cropped earlier reappears after a
  // visit to the text pane.
  const [imgUrl, setImgUrl] = useState(() => getAvatarState().imageAvatarData.imgUrl);
  // This also runs on mounting, which makes "image" the active type even before a picture is
  // chosen. `setAvatarState` should keep its identity between renders, otherwise the effect runs
  // each time.
  useEffect(
    () => setAvatarState({ type: "image", imageAvatarData: { imgUrl } }),
    [setAvatarState, imgUrl],
  );

  async function cropFile({ target }: ChangeEvent<HTMLInputElement>): Promise<void> {
    // Without a file there is nothing to crop, and the previous picture remains.
    const [file] = target.files ?? [];
    if (!file) return;
    // Covers both reading and decoding, so a failure of either ends in the same message and leaves
    // `imgUrl` as it was.
    try {
      const { base64 } = await fileToBase64(file);
      // Reject files that aren't pictures, whatever their extension says.
      showImgCropperDialog(await toBitmap(base64), setImgUrl);
    } catch {
      showToast(lang.error("CANNOT_HANDLE_IMAGE"), { type: "danger", autoHide: true });
    }
  }
  return (
    <div className="app-chat-avatar-pane">
      <ChatAvatarCommon
        chat={imgUrl ? { isGroup: true, avatar: { type: "image", data: { imgUrl } } } : chat}
        avatarSize={AVATAR_SIZE}
        showNoticeBadge={false}
      />
      <div className="app-chat-avatar-upload">
        <Icon name="mdi-arrow-up-bold-box-outline" size={55} />
        <input
          id="file-upload-button"
          type="file"
          accept=".jpg,.jpeg,.png"
          aria-label={lang.string("chat.group.settings.groupAvatar.uploadAvatar")}
          // Clear the input, so that choosing the same file again triggers a change event.
          onClick={({ currentTarget }) => {
            currentTarget.value = "";
          }}
          onChange={cropFile}
        />
      </div>
    </div>
  );
}
