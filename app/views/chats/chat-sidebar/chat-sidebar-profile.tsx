import { type HTMLAttributes, memo } from "react";
import replaceable from "@/components/replaceable";
import { classes } from "@/utils/html-helper";
import useChatFact from "@/views/chats/use-chat/use-chat-fact";
import MemberProfile from "@/views/common/member-profile";

export interface ChatSidebarProfileProps extends HTMLAttributes<HTMLDivElement> {
  gid: string;
}

function ChatSidebarProfile({ gid, className, children, ...rest }: ChatSidebarProfileProps) {
  const memberID = useChatFact(gid, (chat) => chat?.theOtherMemberID ?? 0);
  return (
    <div {...rest} className={classes("app-chat-sidebar-profile", className)}>
      {memberID > 0 && <MemberProfile compact memberId={memberID} />}
      {children}
    </div>
  );
}

export default replaceable("views/chats/ChatSidebarProfile", memo(ChatSidebarProfile));
