import type { AnchorHTMLAttributes } from "react";
import { getOne2OneMemberID } from "@/core/im/chat-helper";
import ChatListItem from "@/views/chats/chat-list-item";
import MemberListItem from "@/views/common/member-list-item";

export interface ChatOptionProps extends AnchorHTMLAttributes<HTMLAnchorElement> {
  gid: string;
}

/**
 * Row for a chat. One-to-one chats are shown by member, so that rendering doesn't create chats that
 * don't exist yet.
 */
export default function ChatOption({ gid, ...rest }: ChatOptionProps) {
  const memberID = getOne2OneMemberID(gid);
  return memberID ? (
    <MemberListItem {...rest} memberID={memberID} />
  ) : (
    <ChatListItem {...rest} gid={gid} showStatusDot />
  );
}
