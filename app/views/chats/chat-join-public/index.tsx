import { type HTMLAttributes, useState } from "react";
import Avatar from "@/components/avatar";
import Button from "@/components/button";
import GrowingList from "@/components/growing-list";
import Icon from "@/components/icon";
import replaceable from "@/components/replaceable";
import SearchControl from "@/components/search-control";
import Spinner from "@/components/spinner";
import type { Chat } from "@/core/im/chat";
import { chatsStore } from "@/core/im/chats-store";
import { joinOrExitChat } from "@/core/im/im-server/chat-operations";
import { perform } from "@/core/server/perform";
import { setRoutePath } from "@/core/ui/router";
import { classes } from "@/utils/html-helper";
import { toSearchText } from "@/utils/search-text";
import ChatListItem from "@/views/chats/chat-list-item";
import usePublicChats from "@/views/chats/use-public-chats";
import EmptyNote from "@/views/common/empty-note";
import { moveBetween } from "@/views/common/row-keys";
import useLang from "@/views/common/use-lang";
import "./chat-join-public.css";

export interface ChatJoinPublicProps extends HTMLAttributes<HTMLDivElement> {
  /** Called after the user has joined a group. */
  onRequestClose?: () => unknown;
}

const moveBetweenChats = moveBetween(".item[tabindex]");

/** Groups that the user has left are offered again. */
function isOffered({ gid, name = "" }: Chat, search: string): boolean {
  const held = chatsStore.peekCacheItem(gid);
  if (held && !held.isDeleted) return false;
  return toSearchText(name).includes(search) || gid.toLowerCase() === search;
}

/** Lists the company's public groups, so that the user can join one. */
function ChatJoinPublic({ className, children, onRequestClose, ...rest }: ChatJoinPublicProps) {
  const [texts] = useLang();
  const { chats, isLoading, reload } = usePublicChats();
  const [chosen, setChosen] = useState<Chat>();
  const [search, setSearch] = useState("");
  const [isJoining, setJoining] = useState(false);
  const offered = chats.filter((chat) => isOffered(chat, search));

  const join = async (chat: Chat): Promise<void> => {
    setJoining(true);
    const hasJoined = await perform(() => joinOrExitChat(chat).then(() => true));
    setJoining(false);
    if (!hasJoined) return;
    setRoutePath("chats", "groups", chat.gid);
    onRequestClose?.();
  };
  const renderChat = (index: number) => {
    const chat = offered[index];
    if (!chat) return null;
    const isChosen = chat.gid === chosen?.gid;
    return (
      <ChatListItem
        gid={chat.gid}
        chat={chat}
        role="option"
        aria-selected={isChosen}
        tabIndex={isChosen || index === 0 ? 0 : -1}
        className={classes("space-sm", { "primary-pale": isChosen })}
        onClick={() => setChosen(chat)}
      >
        {isChosen && <Icon name="check" className="text-success" />}
      </ChatListItem>
    );
  };
  return (
    <div {...rest} className={classes("app-chat-join-public column single", className)}>
      <header>
        <Avatar icon="arrow-right" className="muted" size={32} iconSize={32} />
        <strong>{texts.string("chat.create.joinGroupTip")}</strong>
        <Button
          className="primary"
          disabled={!chosen || isJoining}
          label={
            chosen
              ? texts.format("chat.create.joinGroup.format", chosen.name)
              : texts.string("chat.create.join")
          }
          onClick={() => chosen && join(chosen)}
        />
      </header>
      <div className="app-chat-join-public-tools">
        <Button
          type="a"
          className="small plain"
          disabled={isLoading}
          label={texts.string("common.refresh")}
          onClick={reload}
        />
        <SearchControl
          style={{ width: 200 }}
          placeholder={texts.string("common.search")}
          onSearchChange={(text) => setSearch(toSearchText(text).trim())}
        />
      </div>
      {isLoading ? (
        <Spinner iconSize={36} iconClassName="spin text-primary -inline-block" />
      ) : offered.length === 0 ? (
        <EmptyNote />
      ) : (
        <GrowingList
          role="listbox"
          className="list fluid compact app-chat-join-public-chat-list scrollbar-hover -flex-auto"
          count={offered.length}
          itemRender={renderChat}
          onKeyDown={moveBetweenChats}
        />
      )}
      {children}
    </div>
  );
}

export default replaceable("views/chats/ChatJoinPublic", ChatJoinPublic);
