import { useMemo, useState } from "react";
import GrowingList from "@/components/growing-list";
import SearchControl from "@/components/search-control";
import type { Chat } from "@/core/im/chat";
import { chatsStore } from "@/core/im/chats-store";
import { classes } from "@/utils/html-helper";
import ChatListItem from "@/views/chats/chat-list-item";
import EmptyNote from "@/views/common/empty-note";
import { moveBetween } from "@/views/common/row-keys";
import useLang from "@/views/common/use-lang";

export interface GroupsMenuProps {
  /** Gid of the selected group. */
  chosen: string;
  onChoose: (gid: string) => void;
}

const SEARCH_DELAY = 500;

const moveBetweenChats = moveBetween(".item[tabindex]");

/** Returns the group for which the dialog was opened, followed by the others in recent order. */
function listFrom(gid: string): readonly Chat[] {
  const groups = chatsStore.getGroupsChats().filter((chat) => !chat.isDismissed);
  const first = groups.filter((chat) => chat.gid === gid);
  return [...first, ...groups.filter((chat) => chat.gid !== gid)];
}

/** Group menu of a picker. */
export default function GroupsMenu({ chosen, onChoose }: GroupsMenuProps) {
  const [lang] = useLang();
  const [search, setSearch] = useState("");
  const [opened] = useState(chosen);
  const groups = useMemo(
    () => (search ? chatsStore.searchGroupChats(search) : listFrom(opened)),
    [search, opened],
  );
  return (
    <>
      <SearchControl
        placeholder={lang.string("common.search")}
        changeDelay={SEARCH_DELAY}
        onSearchChange={setSearch}
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its rows take the focus */}
      <div className="list scrollbar-hover -flex-auto" onKeyDown={moveBetweenChats}>
        <GrowingList
          key={search}
          count={groups.length}
          itemRender={(index) => {
            const gid = groups[index]?.gid ?? "";
            return (
              <ChatListItem
                gid={gid}
                tabIndex={index === 0 || gid === chosen ? 0 : -1}
                className={classes({ active: gid === chosen })}
                onClick={() => onChoose(gid)}
              />
            );
          }}
        />
        {groups.length === 0 && <EmptyNote />}
      </div>
    </>
  );
}
