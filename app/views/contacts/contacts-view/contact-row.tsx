import { type MouseEvent, memo } from "react";
import ListItem from "@/components/list-item";
import { showContextMenu } from "@/core/context-menu";
import { getOne2OneChatGid } from "@/core/im/chat-helper";
import { chatsStore } from "@/core/im/chats-store";
import { isCurrentUser } from "@/core/profile";
import { ChatAvatarCommon } from "@/views/chats/chat-avatar";
import useChatFact from "@/views/chats/use-chat/use-chat-fact";
import useChatUnreadMessagesCount from "@/views/chats/use-chat/use-chat-unread-messages-count";
import useMemberFact from "@/views/common/use-member/use-member-fact";
import useMemberName from "@/views/common/use-member/use-member-name";
import useRoleName from "@/views/common/use-member/use-role-name";
import ChatMarks from "@/views/contacts/chat-marks";

export interface ContactRowProps {
  memberID: number;
  tabIndex: number;
}

const AVATAR_SIZE = 30;

/**
 * Row for a member, with the state of the one-to-one chat. Clicking it shows the member's profile.
 */
function ContactRow({ memberID, tabIndex }: ContactRowProps) {
  const name = useMemberName(memberID);
  const role = useRoleName(useMemberFact(memberID, (member) => member.role));
  const isMe = isCurrentUser(memberID);
  const gid = isMe ? "" : getOne2OneChatGid(memberID);
  const unreadMessagesCount = useChatUnreadMessagesCount(gid);
  const isStarred = useChatFact(gid, (chat) => chat?.star ?? false);
  const isMuteOrHidden = useChatFact(gid, (chat) => chat?.isMuteOrHidden ?? false);
  const isMuted = useChatFact(gid, (chat) => chat?.mute ?? false);
  const showMenu = (event: MouseEvent): void => {
    // Create the chat only when its menu is opened.
    const chat = isMe ? null : chatsStore.getContactChat(memberID);
    if (chat) showContextMenu("chat.menu", { event, chat: chat.gid, menuType: "groups" });
    else showContextMenu("member", { event, member: memberID });
  };
  const look = { isOne2One: true, theOtherMemberID: memberID, unreadMessagesCount };
  return (
    <ListItem
      href={`krt://showContextMenu/member.profile/${memberID}`}
      tabIndex={tabIndex}
      {...(isMe ? { "data-member": memberID } : { "data-gid": gid })}
      draggable={false}
      avatar={
        <ChatAvatarCommon
          chat={{ ...look, isMuteOrHidden }}
          avatarSize={AVATAR_SIZE}
          showStatusDot
        />
      }
      title={name || <div className="title loading-holder -relative loading-holder-line" />}
      subtitle={role}
      actions={<ChatMarks isMuted={isMuted} isStarred={isStarred} />}
      onContextMenu={showMenu}
    />
  );
}

export default memo(ContactRow);
