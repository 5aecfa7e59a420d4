import { type HTMLAttributes, use, useCallback, useMemo, useState } from "react";
import ErrorBoundary from "@/components/error-boundary";
import Icon from "@/components/icon";
import replaceable from "@/components/replaceable";
import type { Lang } from "@/core/lang";
import { classes } from "@/utils/html-helper";
import HistoryWindowContext from "@/views/chats/history-window-context";
import useLang from "@/views/common/use-lang";
import ChatHistory from "@/views/history/chat-history";
import ChatHistorySearch, { MOST_RESULTS } from "@/views/history/chat-history-search";
import ChatsHistoryHeader from "@/views/history/chats-history-header";
import ChatsHistoryMenu from "@/views/history/chats-history-menu";
import { getSearchKeys, type HistorySearch, NO_SEARCH } from "@/views/history/history-search";
import useMessagesSearch, { type MessagesSearch } from "@/views/history/use-messages-search";
import "./chats-history.css";

export interface ChatsHistoryProps extends HTMLAttributes<HTMLDivElement> {
  /** Gid of the initially selected chat. */
  cgid?: string;
}

function ChoiceNote() {
  const [lang] = useLang();
  return (
    <div className="note dock">
      <Icon name="history" />
      {lang.string("chats.history.selectChatTip")}
    </div>
  );
}

/** Returns the progress or the number of results of the search. */
function describeSearch(lang: Lang, search: MessagesSearch): string {
  const { searching, searchingChats, searchResult, hasFailed } = search;
  if (hasFailed) return lang.string("chat.message.getFail");
  if (!searching) {
    const total = searchResult.reduce((sum, { count }) => sum + count, 0);
    return lang.format("chats.history.search.result.format", total);
  }
  return searchingChats.length > 0
    ? lang.format("chats.history.searching.format", searchingChats.length)
    : lang.string("chats.history.searching");
}

/** List of all chats with the history of the selected one. */
function ChatsHistory({ cgid = "", className, ...rest }: ChatsHistoryProps) {
  const [lang] = useLang();
  const isInWindow = use(HistoryWindowContext);
  const [selected, setSelected] = useState(cgid);
  const [visited, setVisited] = useState<readonly string[]>([]);
  const [search, setSearch] = useState(NO_SEARCH);
  const keys = getSearchKeys(search);
  const { scope, time: dateRange } = search;
  const inChat = useMessagesSearch(selected && keys, selected, {
    dateRange,
    maxListed: MOST_RESULTS,
  });
  // If only the selected chat is searched, use its results for the count as well, so that it isn't
  // searched twice.
  const isOnlyInChat = scope === "choosed" && selected !== "";
  const inScope = useMessagesSearch(isOnlyInChat ? "" : keys, scope === "choosed" ? "" : scope, {
    returnType: "count",
    dateRange,
  });
  const counted = isOnlyInChat ? inChat : inScope;
  const { searchResult } = counted;
  const hits = useMemo(
    () =>
      new Map(searchResult.filter(({ count }) => count > 0).map((one) => [one.cgid, one.count])),
    [searchResult],
  );
  const kept = !selected || visited.includes(selected) ? visited : [...visited, selected];
  const select = (gid: string): void => {
    setSelected(gid);
    setVisited(kept.includes(gid) ? kept : [...kept, gid]);
  };
  // Memoized, because the search field starts a separate delay for each new function.
  const changeSearch = useCallback((change: Partial<HistorySearch>): void => {
    setSearch((last) => ({ ...last, ...change }));
    // The results replace the opened chats, which start at their newest page afterwards.
    if (change.text || change.fileType) setVisited([]);
  }, []);
  /** In a window of its own, opened chats stay mounted and keep their page. */
  const shown = isInWindow ? kept : kept.filter((gid) => gid === selected);
  return (
    <div {...rest} className={classes("app-chats-history", className, { "in-window": isInWindow })}>
      <ChatsHistoryMenu
        selectedChat={selected}
        onSelectChat={select}
        searchResultMap={keys ? hits : null}
        searchTypeFilter={scope}
      />
      <ChatsHistoryHeader
        search={search}
        onSearchChange={changeSearch}
        searchingTip={keys ? describeSearch(lang, counted) : undefined}
        searchProgress={counted.searchProgress}
        selectedChat={selected}
        className={classes({ "user-app-dragable": isInWindow })}
      />
      <div className="app-chats-history-content">
        <ErrorBoundary>
          {keys && selected ? (
            <ChatHistorySearch
              key={selected}
              cgid={selected}
              searchKeys={keys}
              timeFilter={dateRange}
              search={inChat}
            />
          ) : (
            shown.map((gid) => <ChatHistory key={gid} cgid={gid} hidden={gid !== selected} />)
          )}
          {!selected && <ChoiceNote />}
        </ErrorBoundary>
      </div>
    </div>
  );
}

export default replaceable("views/chats/ChatsHistory", ChatsHistory);
