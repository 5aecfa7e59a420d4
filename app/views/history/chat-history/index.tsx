import {
  memo,
  type Ref,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import Icon from "@/components/icon";
import Pager from "@/components/pager";
import replaceable from "@/components/replaceable";
import type { ScrollListHandle } from "@/components/scroll-list";
import Spinner from "@/components/spinner";
import { chathistoryAPI } from "@/core/chathistory-api";
import { classes } from "@/utils/html-helper";
import ChatTitle from "@/views/chats/chat-title";
import useChat from "@/views/chats/use-chat";
import useLang from "@/views/common/use-lang";
import LoadFailureNote from "@/views/history/load-failure-note";
import MessagesPane from "@/views/history/messages-pane";
import ChatMergedTitle from "./chat-merged-title";
import useMessagesHistory, { type MessagesHistory } from "./use-messages-history";

export interface ChatHistoryProps {
  cgid: string;
  className?: string;
  /** The page and the scroll position are kept while another chat is shown. */
  hidden?: boolean;
}

function HistoryPager({ pager, messages, isLoading, goToPage }: MessagesHistory) {
  if (!pager || pager.recTotal === 0) return null;
  const { pageID, recTotal, recPerPage, pageTotal } = pager;
  return (
    <Pager
      page={pageID}
      recTotal={recTotal}
      recPerPage={recPerPage}
      pageTotal={pageTotal}
      pageRecCount={messages.length}
      onPageChange={isLoading ? undefined : goToPage}
      hintClass="hint--bottom-left"
    />
  );
}

/**
 * Keeps the visible text in place when messages are added below it. The list itself only keeps its
 * distance from the bottom.
 */
function useSteadyText(messages: MessagesHistory["messages"]): Ref<ScrollListHandle> {
  const scroller = useRef<ScrollListHandle>(null);
  useLayoutEffect(() => {
    const { current: list } = scroller;
    if (!list) return;
    const { isAtBottom, position, scrollHeight, stickyToBottom } = list.scrollInfo;
    if (isAtBottom || !stickyToBottom) return;
    const scrollTo = (target: number) => {
      list.scrollTo(target, false);
      list.settle?.();
    };
    scrollTo(position); // measures the new height
    scrollTo(position + list.scrollInfo.scrollHeight - scrollHeight);
  }, [messages]);
  return scroller;
}

function HistoryPage({ cgid, history }: { cgid: string; history: MessagesHistory }) {
  const [lang] = useLang();
  const { messages, pager, isLoading, hasFailed, isNewestFirst, reload } = history;
  const scroller = useSteadyText(messages);
  if (isLoading) return <Spinner className="center-content dock" />;
  if (hasFailed) return <LoadFailureNote reload={reload} />;
  if (messages.length === 0) {
    return (
      <div className="note dock">
        <Icon name="message-outline" />
        {lang.string("chats.history.noMessages")}
      </div>
    );
  }
  return (
    <MessagesPane
      key={pager?.pageID}
      ref={scroller}
      cgid={cgid}
      messages={messages}
      stickyToBottom={isNewestFirst}
    />
  );
}

function History({ cgid, className, hidden = false }: ChatHistoryProps) {
  const [chat] = useChat(cgid);
  const [activeGid, setActiveGid] = useState(cgid);
  // Groups that were merged into another one get no messages any more.
  const isFollowed = !hidden && activeGid === cgid;
  const newest = isFollowed ? chathistoryAPI.chatMessagesStore.getNewestPlace(cgid) : 0;
  const history = useMessagesHistory(activeGid, newest);
  const loadAgain = useEffectEvent(() => {
    if (history.hasFailed) history.reload();
  });
  useEffect(() => {
    if (!hidden) loadAgain();
  }, [hidden]);
  const isMerged = chat && !chat.isOne2One && chat.mergedChats.length > 0;
  const pager = <HistoryPager {...history} />;
  return (
    <section className={classes("app-chat-history", className, { hidden })}>
      <header className="app-chat-history-header">
        {isMerged ? (
          <ChatMergedTitle
            chat={chat}
            activeGid={activeGid}
            setActiveChat={setActiveGid}
            pagerView={pager}
          />
        ) : (
          <ChatTitle cgid={cgid}>{pager}</ChatTitle>
        )}
      </header>
      <div className="app-chat-history-page">
        <HistoryPage cgid={activeGid} history={history} />
      </div>
    </section>
  );
}

/** History of a chat, shown page by page. Groups that were merged into it have their own tabs. */
const ChatHistory = (props: ChatHistoryProps) => <History key={props.cgid} {...props} />;

export default replaceable("views/chats/ChatHistory", memo(ChatHistory));
