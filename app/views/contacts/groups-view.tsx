import { type HTMLAttributes, type MouseEvent, useEffect, useState } from "react";
import Button from "@/components/button";
import useNotices from "@/components/hooks/use-notices";
import ListItem from "@/components/list-item";
import replaceable from "@/components/replaceable";
import Spinner from "@/components/spinner";
import config from "@/config";
import { showContextMenu } from "@/core/context-menu";
import type { Chat } from "@/core/im/chat";
import { chatsStore } from "@/core/im/chats-store";
import { classes } from "@/utils/html-helper";
import { PERF_MARK } from "@/utils/perf";
import { ChatAvatarCommon } from "@/views/chats/chat-avatar";
import usePublicChats from "@/views/chats/use-public-chats";
import EmptyNote from "@/views/common/empty-note";
import Routes from "@/views/common/routes";
import { moveBetween } from "@/views/common/row-keys";
import useLang from "@/views/common/use-lang";
import ChatMarks from "./chat-marks";

export interface GroupsViewProps extends HTMLAttributes<HTMLDivElement> {
  /** "joined", "created" or "public". */
  filterType: string;
  startPageSize?: number;
  morePageSize?: number;
  defaultPage?: number;
}

const START_PAGE_SIZE = Number(config.ui["page.start.size"]) || 20;
const MORE_PAGE_SIZE = Number(config.ui["page.more.size"]) || 20;
const AVATAR_SIZE = 30;

const moveBetweenRows = moveBetween(".item");

function subscribeGroups(notify: () => void): () => void {
  const id = chatsStore.subscribeAny((changed) => {
    if (changed.some(({ isGroupOrSystem }) => isGroupOrSystem)) notify();
  });
  return () => {
    chatsStore.unsubscribe(id);
  };
}

interface GroupRowProps {
  chat: Chat;
  isPublic: boolean;
  tabIndex: number;
}

function GroupRow({ chat, isPublic, tabIndex }: GroupRowProps) {
  const { gid, name, mute, star } = chat;
  const showMenu = (event: MouseEvent): void => {
    showContextMenu("chat.menu", { event, chat: gid, menuType: "groups" });
  };
  return (
    <ListItem
      href={
        isPublic
          ? `krt://confirmJoinPublicChat/${encodeURIComponent(gid)}`
          : `#${Routes.chats.recents.id(gid)}`
      }
      tabIndex={tabIndex}
      data-gid={gid}
      draggable={false}
      avatar={<ChatAvatarCommon chat={chat} avatarSize={AVATAR_SIZE} isPublic={isPublic} />}
      title={
        <div className="title" title={name}>
          {name}
        </div>
      }
      actions={!isPublic && <ChatMarks isMuted={mute} isStarred={star} />}
      onContextMenu={showMenu}
    />
  );
}

/** Lists the groups that the user has joined, has created or can join. */
function GroupsView({
  filterType,
  startPageSize = START_PAGE_SIZE,
  morePageSize = MORE_PAGE_SIZE,
  defaultPage = 1,
  className,
  ...rest
}: GroupsViewProps) {
  const [lang] = useLang();
  const [page, setPage] = useState(defaultPage);
  const isPublic = filterType === "public";
  const offered = usePublicChats(isPublic);
  const isLoading = isPublic && offered.isLoading;
  // The records of groups are changed in place.
  useNotices(chatsStore, subscribeGroups);
  useEffect(() => {
    PERF_MARK(
      "switchToContactsGroupsEnd",
      "switchToContactsGroupsBegin",
      "contactsGroupsViewRenderTime",
    );
  }, []);
  const groups = isPublic
    ? offered.chats
    : chatsStore.getGroupsChats("default", filterType === "created");
  const size = startPageSize + (page - 1) * morePageSize;
  return (
    <section {...rest} className={classes("app-contacts-groups column", className)}>
      <header className="app-contacts-header user-app-dragable">
        <strong className="title x-text-ellipsis">
          {lang.string(`contacts.groups.${filterType}`, lang.string("contacts.groups.joined"))}
        </strong>
        {isLoading && <Spinner iconSize={18} />}
        {isPublic && !isLoading && (
          <Button
            className="plain small"
            icon="refresh"
            label={lang.string("common.refresh")}
            onClick={offered.reload}
          />
        )}
      </header>
      {groups.length === 0 && !isLoading ? (
        <EmptyNote />
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: its rows are links
        <div className="list scrollbar-hover -flex-auto" onKeyDown={moveBetweenRows}>
          {groups.slice(0, size).map((chat, place) => (
            <GroupRow
              key={chat.gid}
              chat={chat}
              isPublic={isPublic}
              tabIndex={place === 0 ? 0 : -1}
            />
          ))}
          {groups.length > size && (
            <ListItem
              icon="chevron-double-down"
              className="-items-center muted"
              title={lang.format("common.clickShowMoreFormat", groups.length - size)}
              onClick={() => setPage(page + 1)}
            />
          )}
        </div>
      )}
    </section>
  );
}

export default replaceable("views/contacts/GroupsView", GroupsView);
