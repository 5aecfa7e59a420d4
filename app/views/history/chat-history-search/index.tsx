import { type FocusEvent, memo, useCallback, useMemo, useState } from "react";
import Icon from "@/components/icon";
import Spinner from "@/components/spinner";
import type { ChatMessage } from "@/core/im/chat-message";
import { sortChatMessages } from "@/core/im/chat-message/sort";
import type { MessageFilter } from "@/core/im/chat-message-helper";
import { classes } from "@/utils/html-helper";
import type { MessageListProps } from "@/views/chats/message-list";
import useChatName from "@/views/common/use-chat-name";
import useLang from "@/views/common/use-lang";
import ChatMessageContext from "@/views/history/chat-message-context";
import type { HistorySearch } from "@/views/history/history-search";
import LoadFailureNote from "@/views/history/load-failure-note";
import MessagesPane from "@/views/history/messages-pane";
import type { MessagesSearch } from "@/views/history/use-messages-search";
import { markWords } from "./mark-words";
import "./chat-history-search.css";

/** Maximum number of listed results. */
export const MOST_RESULTS = 200;
const MANY_RESULTS = 100;

export interface ChatHistorySearchProps {
  cgid: string;
  /** Search words, for highlighting them. */
  searchKeys: string;
  timeFilter: HistorySearch["time"];
  /** Results in the chat and in groups that were merged into it. */
  search: MessagesSearch;
  className?: string;
}

const LOOK = {
  showDateDivider: false,
  showReplied: false,
  hideHeader: false,
  hideActions: true,
  avatarSize: 20,
  headDateFormat: "yyyy-MM-dd hh:mm",
} as const;

/** Shows how many results aren't listed, and suggests a more specific search. */
function ManyResultsNote({ count }: { count: number }) {
  const [lang] = useLang();
  if (count <= MANY_RESULTS) return null;
  return (
    <p className="app-history-results-note muted small">
      <Icon name="information-outline" />{" "}
      {count > MOST_RESULTS &&
        lang.format("chats.history.search.result.notShow.format", count - MOST_RESULTS)}
      {lang.string("chats.history.search.result.toMany")}
    </p>
  );
}

/** Search results in a chat, with the messages around the selected one. */
function ChatHistorySearch({
  cgid,
  searchKeys,
  timeFilter,
  search,
  className,
}: ChatHistorySearchProps) {
  const [lang] = useLang();
  const name = useChatName(cgid);
  const [chosenID, setChosenID] = useState(0);
  const { searching, searchResult, hasFailed, searchAgain } = search;
  const found = useMemo(
    () => searchResult.flatMap(({ list = [] }) => list).slice(0, MOST_RESULTS),
    [searchResult],
  );
  const listed = useMemo(() => sortChatMessages([...found]), [found]);
  const chosen = found.find(({ id }) => id === chosenID) ?? found[0];
  const markedID = chosen?.id;
  const markChosen = useCallback<MessageFilter>(
    (html, { id }) => (id === markedID ? markWords(html, searchKeys.split(/\s+/)) : html),
    [markedID, searchKeys],
  );
  if (searching) return <Spinner className="center-content dock" />;
  if (hasFailed) return <LoadFailureNote reload={searchAgain} />;
  if (!chosen) {
    return (
      <div className="note dock">
        <Icon name="magnify" />
        <strong>{name}</strong>
        <span>
          {lang.string("chats.history.search.result.noResults")} ·{" "}
          {lang.string(`time.${timeFilter || "all"}`)}
        </span>
        {lang.string("chats.history.search.result.noResultsTip")}
      </div>
    );
  }
  const count = searchResult.reduce((sum, result) => sum + result.count, 0);
  const heading = lang.format("chats.chat.search.result.format", name, count);
  const choose = ({ id }: ChatMessage): void => {
    // Don't select the result while text is selected, because highlighting the words would reset
    // the selection.
    if (getSelection()?.isCollapsed !== false) setChosenID(id);
  };
  const listItemProps: MessageListProps["listItemProps"] = (message) => {
    if (typeof message === "number") return {};
    const isChosen = message.id === chosen.id;
    return {
      ...LOOK,
      ...{ "data-id": message.id },
      className: classes("state", { active: isChosen }),
      "aria-current": isChosen,
      // The others needn't be drawn again when another result is chosen.
      ...(isChosen && { contentConverter: markChosen }),
      onClick: () => choose(message),
      // Select the result when it is focused with the arrow keys. Ignore the focus of elements
      // inside a message, because rendering would replace them.
      onFocus: ({ target }: FocusEvent) => {
        if (target.matches(".app-message-bubble")) choose(message);
      },
    };
  };
  return (
    <section className={classes("app-chat-history-search", className)}>
      <div className="app-history-results">
        <h2 className="small x-text-ellipsis" title={heading}>
          {heading}
        </h2>
        <MessagesPane
          key={`${cgid} ${searchKeys}`}
          cgid={cgid}
          className="use-font-size-12"
          messages={listed}
          listItemProps={listItemProps}
          stickyToBottom
        />
        <ManyResultsNote count={count} />
      </div>
      <ChatMessageContext
        cgid={chosen.cgid}
        messageID={chosen.id}
        messageContentConverter={markChosen}
        parentCgid={cgid}
      />
    </section>
  );
}

export default memo(ChatHistorySearch);
