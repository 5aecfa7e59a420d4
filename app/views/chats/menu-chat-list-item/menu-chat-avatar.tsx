import { useSyncExternalStore } from "react";
import Icon from "@/components/icon";
import { conferenceStore, onConferenceUpdate } from "@/core/conference/conference-store";
import type { Chat } from "@/core/im/chat";
import { ChatAvatarCommon } from "@/views/chats/chat-avatar";
import useLang from "@/views/common/use-lang";

const SIZE = 34;

export interface MenuChatAvatarProps {
  chat: Chat;
  showAvatar: boolean;
}

export default function MenuChatAvatar({ chat, showAvatar }: MenuChatAvatarProps) {
  const [lang] = useLang();
  const isCalling = useSyncExternalStore(
    onConferenceUpdate,
    () => conferenceStore.getChatInvitedConference(chat.gid) !== undefined,
  );
  if (!showAvatar) return null;
  return (
    <ChatAvatarCommon
      chat={chat}
      avatarSize={SIZE}
      className="-flex-none"
      showStatusDot={!isCalling}
    >
      {isCalling && (
        <span className="-rounded-full app-menu-chat-conference-avatar text-blue has-conference-incoming">
          <Icon
            name="phone-incoming"
            role="img"
            aria-label={lang.string("conference.status.incoming")}
          />
        </span>
      )}
    </ChatAvatarCommon>
  );
}
