import type { LayerCallback } from "@/components/display";
import { confirmOnEnter, showModal } from "@/components/modal";
import type { Chat } from "@/core/im/chat";
import { lang } from "@/core/lang";
import { getAllUserConfig } from "@/core/profile";
import type { ChatBulletinSetting } from "@/core/profile/user-config";
import ChatBulletinSettingForm from "./chat-bulletin-setting";

const ID = "app-chat-bulletin-setting-dialog";
const DEFAULT: ChatBulletinSetting = { type: "notice", duration: 3, unit: "day" };

/** Lets the user send their next message in a group as an announcement. */
export function showChatBulletinSettingDialog(
  { gid }: Pick<Chat, "gid">,
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> {
  const settings = getAllUserConfig();
  let setting = settings?.getChatBulletinSetting(gid) ?? DEFAULT;
  return showModal(
    {
      id: ID,
      title: lang.string("chat.bulletin.settings"),
      style: { width: 280, minWidth: 0 },
      content: (
        <ChatBulletinSettingForm
          setting={setting}
          onChange={(next) => {
            setting = next;
          }}
        />
      ),
      actions: [{ type: "submit" }, { type: "cancel", label: lang.string("chat.bulletin.cancel") }],
      onSubmit: () => settings?.setChatBulletinSetting(gid, setting),
      // Only called for the cancel button. Escape closes the dialog without a change.
      onCancel: () => settings?.setChatBulletinSetting(gid, null),
      hotkey: confirmOnEnter,
    },
    callback,
  );
}

export default { show: showChatBulletinSettingDialog };
