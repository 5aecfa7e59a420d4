import { useEffect, useState } from "react";
import type { Chat } from "@/core/im/chat";
import { chatsStore } from "@/core/im/chats-store";
import useGrowingCount from "@/views/common/use-growing-count";
import MenuChatList from "./menu-chat-list";
import type { MenuListOfTypeProps } from "./menu-recent-list";
import { chooseRecentRows } from "./menu-recent-list/recent-rows";

const readChats = (): readonly Chat[] => [
  ...chatsStore.getPrivateChats(),
  ...chatsStore.getBotChats(),
];

/**
 * Returns whether a one-to-one chat is in use. Searches and menus create chats for all colleagues
 * that they show.
 */
const isTalk = ({ isLocal, isPrivate, lastMessageInfo, draft, localMessagesList }: Chat): boolean =>
  !isLocal || isPrivate || Boolean(lastMessageInfo || draft || localMessagesList.length);

/** One-to-one chats with colleagues, followed by bots. */
export default function MenuPrivateList({ children, activeChatId, ...rest }: MenuListOfTypeProps) {
  const [known, setKnown] = useState(readChats);
  const chats = known.filter((chat) => chat.gid === activeChatId || isTalk(chat));
  const [count, endID] = useGrowingCount(chats.length);
  useEffect(() => {
    const id = chatsStore.subscribeAny((changed) => {
      if (changed.some(({ isOne2One, isBot }) => isOne2One || isBot)) setKnown(readChats());
    });
    return () => {
      chatsStore.unsubscribe(id);
    };
  }, []);
  if (chats.length === 0) return null;
  const rows = chooseRecentRows(
    chats.map(({ gid }) => gid),
    { activeChatId, count, isUnread: () => false, addsActive: false },
  );
  return (
    <MenuChatList {...rest} chats={rows} activeChatId={activeChatId}>
      {children}
      <div id={endID} className="app-chats-menu-end" />
    </MenuChatList>
  );
}
