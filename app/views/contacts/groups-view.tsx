import { type HTMLAttributes, type MouseEvent, useEffect, useReducer, useState } from "react";
import Button from "@/components/button";
import ListItem from "@/components/list-item";
import { showMessager } from "@/components/messager";
import Spinner from "@/components/spinner";
import config from "@/config";
import { showContextMenu } from "@/core/context-menu";
import type { Chat } from "@/core/im/chat";
import { chatsStore } from "@/core/im/chats-store";
import { lang } from "@/core/lang";
import { classes } from "@/utils/html-helper";
import { PERF_MARK } from "@/utils/perf";
import { ChatAvatarCommon } from "@/views/chats/chat-avatar";
import EmptyNote from "@/views/common/empty-note";
import Routes from "@/views/common/routes";
import { moveBetween } from "@/views/common/row-keys";
import useLang from "@/views/common/use-lang";
import useReconnect from "@/views/common/use-reconnect";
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

/** Renders the component again when a group changes, because the records are changed in place. */
function useGroupChanges(): void {
  const [, draw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const id = chatsStore.subscribeAny((changed) => {
      if (changed.some(({ isGroupOrSystem }) => isGroupOrSystem)) draw();
    });
    // Update after the list was hidden, because there was no subscription.
    draw();
    return () => {
      chatsStore.unsubscribe(id);
    };
  }, []);
}

/** Returns the public groups. They are loaded once, and again on request. */
function usePublicGroups(isShown: boolean) {
  const [groups, setGroups] = useState<readonly Chat[]>([]);
  const [stage, setStage] = useState<"new" | "loading" | "done">("new");
  if (isShown && stage === "new") setStage("loading");
  useEffect(() => {
    if (stage !== "loading") return undefined;
    let isWanted = true;
    const end = (act: () => unknown): void => {
      if (!isWanted) return;
      act();
      setStage("done");
    };
    chatsStore.fetchPublicChats().then(
      (list) => end(() => setGroups(list)),
      (error: unknown) => end(() => showMessager(lang.error(error), { type: "danger" })),
    );
    return () => {
      isWanted = false;
    };
  }, [stage]);
  const reload = (): void => setStage("loading");
  useReconnect(stage === "done" && groups.length === 0, reload);
  return { groups, isLoading: stage === "loading", reload };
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
export default function GroupsView({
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
  const offered = usePublicGroups(isPublic);
  const isLoading = isPublic && offered.isLoading;
  useGroupChanges();
  useEffect(() => {
    PERF_MARK(
      "switchToContactsGroupsEnd",
      "switchToContactsGroupsBegin",
      "contactsGroupsViewRenderTime",
    );
  }, []);
  const groups = isPublic
    ? offered.groups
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
