import { type HTMLAttributes, use, useEffect, useState } from "react";
import { showContextMenu } from "@/core/context-menu";
import type { Chat } from "@/core/im/chat";
import { chatsStore } from "@/core/im/chats-store";
import { membersStore } from "@/core/members/members-store";
import type { Member } from "@/core/profile/member";
import { isSameSet } from "@/utils/set-helper";
import ChatControlsContext from "@/views/chats/chat-controls";
import MemberList from "@/views/common/member-list";
import { showMemberCard } from "./member-card";

export interface ChatSidebarSystemProps extends HTMLAttributes<HTMLDivElement> {
  chat: Chat;
}

const idsOf = (members: readonly Member[]) => new Set(members.map(({ id }) => id));

const readContacts = () => chatsStore.getRecentContactMembers();

/**
 * Returns the recent contacts in a stable order. The store sorts them by last access, and rendering
 * a member counts as an access.
 */
function useRecentContacts(): readonly Member[] {
  const [contacts, setContacts] = useState<readonly Member[]>(readContacts);
  useEffect(() => {
    const update = (): void => {
      const next = readContacts();
      setContacts((shown) => (isSameSet(idsOf(shown), idsOf(next)) ? shown : next));
    };
    update();
    const id = membersStore.subscribeAny(update);
    return () => {
      membersStore.unsubscribe(id);
    };
  }, []);
  return contacts;
}

/** Recent contacts, shown next to the chat with all colleagues. */
export default function ChatSidebarSystem({ chat, ...rest }: ChatSidebarSystemProps) {
  const members = useRecentContacts();
  const controls = use(ChatControlsContext);
  return (
    <MemberList
      {...rest}
      members={members}
      onItemClick={(member, event) =>
        showMemberCard(event, member, { showMentionBtn: controls?.canMention(chat.gid) })
      }
      onItemContextMenu={(member, event) =>
        showContextMenu("chat.sidebar.member", { event, chat, member })
      }
    />
  );
}
