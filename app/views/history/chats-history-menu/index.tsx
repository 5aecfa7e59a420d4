/*
 * Lists the chats in collapsible sections and reports the one that is clicked. On each render,
 * arrangeSections decides from the search scope, the hits and the set of open sections what is
 * listed, and it reads the chats through listChats only for sections that are open. The selected
 * chat belongs to the parent; only the open sections are state of this component.
 */
import { type MouseEvent, memo, useEffect, useRef, useState } from "react";
import Icon from "@/components/icon";
import { pressable } from "@/components/pressable";
import { chathistoryAPI } from "@/core/chathistory-api";
import { classes, scrollIntoView } from "@/utils/html-helper";
import ChatListItem from "@/views/chats/chat-list-item";
import { moveBetween } from "@/views/common/row-keys";
import ScrolledRows from "@/views/common/scrolled-rows";
import useLang from "@/views/common/use-lang";
import {
  arrangeSections,
  type ChatRow,
  findSectionOf,
  type SearchHits,
  type SearchScope,
  type Section,
  type SectionName,
} from "./sections";
import "./chats-history-menu.css";

export interface ChatsHistoryMenuProps {
  className?: string;
  /** Number of results by chat. Only set during a search. */
  searchResultMap?: SearchHits | null | undefined;
  searchTypeFilter?: SearchScope;
  selectedChat?: string;
  onSelectChat?: (gid: string) => void;
}

/**
 * One shared empty map for renders without a search. Its size of 0 is what arrangeSections takes
 * as "no hits".
 */
const NO_HITS: SearchHits = new Map();
const FIRST_ROWS = 40;
/**
 * Matches chat rows and headings alike, so the keys move through both in one sequence.
 */
const moveBetweenRows = moveBetween("[data-gid], .heading");

const listChats = (name: SectionName) => {
  const { chatsStore } = chathistoryAPI;
  if (name === "groups") return chatsStore.getGroupsChats();
  return name === "contacts" ? chatsStore.getPrivateChats() : chatsStore.getBotChats();
};

function Heading({ section, onClick }: { section: Section; onClick: () => void }) {
  const [lang] = useLang();
  // A collapsed section has no rows, so its heading shows no number.
  const { name, isOpen, rows } = section;
  const toggle = { onClick, "aria-expanded": isOpen };
  return (
    <a className="heading" {...toggle} {...pressable(toggle, "button")}>
      <Icon name={isOpen ? "menu-down" : "menu-right"} />
      <span className="title">
        {lang.string(`chats.history.group.${name}`)}
        {rows.length > 0 && ` (${rows.length})`}
      </span>
    </a>
  );
}

/** List of chats with a history. During a search, it shows the number of results in each chat. */
function ChatsHistoryMenu({
  className,
  searchResultMap,
  searchTypeFilter = "choosed",
  selectedChat = "",
  onSelectChat,
}: ChatsHistoryMenuProps) {
  // The selected chat is used for the first render only: "1&2" opens the contacts, and an empty
  // gid the groups. Selecting another chat later doesn't open its section.
  const [open, setOpen] = useState<ReadonlySet<SectionName>>(
    () => new Set([findSectionOf(selectedChat)]),
  );
  const list = useRef<HTMLElement>(null);
  useEffect(() => {
    // Wait for the next frame, because scrolling needs the layout of the page.
    const frame = requestAnimationFrame(() =>
      scrollIntoView(list.current?.querySelector("[aria-current]")),
    );
    return () => cancelAnimationFrame(frame);
  }, []);
  // Works on a copy, because React ignores a state that is the same object. Set.delete returns
  // false if the name wasn't in the set, and then it is added. While results from all chats are
  // shown, sections are open regardless of this set.
  const toggle = (name: SectionName): void => {
    const next = new Set(open);
    if (!next.delete(name)) next.add(name);
    setOpen(next);
  };
  // One handler serves all rows; it finds the chat by the data-gid attribute that drawRow sets.
  const select = ({ currentTarget }: MouseEvent<HTMLElement>): void => {
    const { gid } = currentTarget.dataset;
    if (gid) onSelectChat?.(gid);
  };
  const sections = arrangeSections({
    scope: searchTypeFilter,
    hits: searchResultMap ?? NO_HITS,
    open,
    listChats,
  });
  const drawRow = ({ gid, count }: ChatRow) => (
    <ChatListItem
      key={gid}
      gid={gid}
      data-gid={gid}
      className={classes({ active: gid === selectedChat })}
      aria-current={gid === selectedChat ? "page" : undefined}
      badge={count > 0 && <span className="label accent -rounded-full">{count}</span>}
      onClick={select}
    />
  );
  return (
    <nav
      ref={list}
      className={classes("app-chats-history-menu list", className)}
      onKeyDown={moveBetweenRows}
    >
      {sections.map((section) => (
        <section key={section.name}>
          <Heading section={section} onClick={() => toggle(section.name)} />
          {section.rows.length > 0 && (
            <ScrolledRows items={section.rows} itemRender={drawRow} first={FIRST_ROWS} />
          )}
        </section>
      ))}
    </nav>
  );
}

/**
 * Renders of the parent are skipped while the props stay identical. A map of results therefore has
 * to be replaced, since entries added to the same map wouldn't be noticed.
 */
export default memo(ChatsHistoryMenu);
