/*
 * Renders a message among its neighbours and lets the user extend the list at both ends. The hook
 * useMessagesAround owns the messages and the loading state, and the component turns them into a
 * pane, a spinner, a failure note or an empty note. Scrolling is handled here: one effect centres
 * the target once messages exist, and a layout effect keeps the view still when older messages are
 * put above it. For the latter, loadBefore has to record a row before it starts loading.
 */
import { type HTMLAttributes, useEffect, useLayoutEffect, useRef } from "react";
import Button from "@/components/button";
import type { ScrollListHandle } from "@/components/scroll-list";
import Spinner from "@/components/spinner";
import { classes, scrollIntoView } from "@/utils/html-helper";
import { boundsOf } from "@/utils/page-zoom";
import ChatTitle from "@/views/chats/chat-title";
import type { MessageContentProps } from "@/views/chats/message-content/message-content-rich";
import type { MessageListProps } from "@/views/chats/message-list";
import { findRow } from "@/views/chats/message-list/message-rows";
import useChat from "@/views/chats/use-chat";
import ChatNameSpan from "@/views/common/chat-name-span";
import useLang from "@/views/common/use-lang";
import LoadFailureNote from "@/views/history/load-failure-note";
import MessagesPane from "@/views/history/messages-pane";
import useMessagesAround, { type Direction, type MessagesAround } from "./use-messages-around";
import "./chat-message-context.css";

export interface ChatMessageContextProps extends HTMLAttributes<HTMLElement> {
  messageID: number;
  cgid: string;
  /** Number of messages that are loaded at once in each direction. */
  recPerPage?: number;
  /** Changes the rendered text of messages, for example to highlight search words. */
  messageContentConverter?: MessageContentProps["contentConverter"];
  showScrollButton?: boolean;
  /** Gid of the group into which this one was merged. */
  parentCgid?: string | undefined;
}

/**
 * A chat that is known and not merged gets its full title. Otherwise only names are shown: chat
 * "old" with the parent "a" reads as the name of "a" followed by that of "old" in brackets.
 * Without a different parent, the name would appear twice, so it is shown alone.
 */
function Title({ cgid, parentCgid }: { cgid: string; parentCgid: string | undefined }) {
  const [chat] = useChat(cgid);
  if (chat && !chat.isMerged) return <ChatTitle cgid={cgid} />;
  if (!parentCgid || parentCgid === cgid) return <ChatNameSpan cgid={cgid} className="strong" />;
  return (
    <div className="x-text-ellipsis">
      <ChatNameSpan cgid={parentCgid} className="strong" /> (<ChatNameSpan cgid={cgid} />)
    </div>
  );
}

interface MoreProps {
  direction: Direction;
  around: MessagesAround;
  onClick: () => void;
}

/** Button for loading more messages at one end, or a note that there are none. */
function More({ direction, around, onClick }: MoreProps) {
  const [lang] = useLang();
  // A failure is shown next to the button and doesn't replace it, so the same button repeats the
  // request. A place of 0 in around[direction] means that this end is reached.
  const { loading, failed } = around;
  return (
    <div className="app-message-list-load center-content muted">
      {loading === direction ? (
        <Spinner iconSize={18} />
      ) : around[direction] > 0 ? (
        <Button
          className="small plain"
          icon={direction === "before" ? "chevron-double-up" : "chevron-double-down"}
          label={lang.string("common.loadMore")}
          onClick={onClick}
        />
      ) : (
        lang.string("chat.noMoreMessage")
      )}
      {failed === direction && (
        <span className="text-danger" role="alert">
          {lang.string("chat.message.getFail")}
        </span>
      )}
    </div>
  );
}

/** Delay in milliseconds before scrolling again, when pictures have their final height. */
const SCROLL_AGAIN = 500;

/** Shows a message together with the messages before and after it. */
export default function ChatMessageContext({
  messageID,
  cgid,
  recPerPage = 5,
  messageContentConverter,
  showScrollButton = false,
  parentCgid,
  className,
  ...rest
}: ChatMessageContextProps) {
  const [lang] = useLang();
  // With the default of 5, the first load asks for 6 messages from the target onwards and then for
  // 5 before it.
  const around = useMessagesAround(cgid, messageID, recPerPage);
  const { messages, loading, failed, load } = around;
  const scroller = useRef<ScrollListHandle>(null);
  /** The row that keeps its position when older messages are added above it. */
  const held = useRef<{ readonly row: Element; readonly top: number }>(null);
  const section = useRef<HTMLElement>(null);
  // Looked up on each call, because the list exists only after messages are loaded and is replaced
  // when messageID changes.
  const findFlow = () => section.current?.querySelector(".app-message-list");
  const scrollToTarget = (behavior: "auto" | "smooth"): void => {
    const flow = findFlow();
    const row = flow && findRow(flow, `message-${messageID}`);
    scrollIntoView(row, { behavior, block: "center", ifNeed: false });
  };
  const isReady = messages.length > 0;
  // Depends on isReady and not on the messages, so loading more doesn't pull the view back to the
  // target. The cleanup cancels the second scroll when another message is shown or the component
  // is removed.
  useEffect(() => {
    if (!isReady) return undefined;
    scrollToTarget("auto");
    const timer = setTimeout(() => scrollToTarget("smooth"), SCROLL_AGAIN);
    return () => clearTimeout(timer);
  }, [isReady, messageID]);

  const loadBefore = (): void => {
    // The first row is measured before load() is called, because its position is needed from
    // before the list changes.
    const row = findFlow()?.querySelector(".app-message-bubble-item, .app-message-ribbon");
    held.current = row ? { row, top: boundsOf(row).top } : null;
    load("before");
  };
  // A layout effect runs before the browser paints, so the shift caused by the added rows isn't
  // visible. It waits until loading "before" has ended, also if it failed, and clears the held row
  // so that a later change can't apply the old position again.
  useLayoutEffect(() => {
    const list = scroller.current;
    if (!held.current || !list || loading === "before") return;
    const { row, top } = held.current;
    held.current = null;
    // If the row was at 40 and is now at 640 while the list is at position 0, the list scrolls to
    // 600 and the row is back at 40.
    list.scrollTo(list.scrollInfo.position + boundsOf(row).top - top, false);
    list.settle?.();
  }, [messages, loading]);

  const listItemProps: MessageListProps["listItemProps"] = (entry) => {
    // The id attribute built from this is the one that scrollToTarget looks for, so both have to
    // use the same form.
    const id = typeof entry === "number" ? entry : entry.id;
    return {
      id: `message-${id}`,
      contentConverter: messageContentConverter,
      ...(id === messageID && { className: "highlight" }),
    };
  };
  const renderContent = () => {
    // Checked first, so that messages already shown stay visible while more are loading or after a
    // later page has failed.
    if (isReady) {
      return (
        <MessagesPane
          key={messageID}
          ref={scroller}
          cgid={cgid}
          messages={messages}
          listItemProps={listItemProps}
          header={<More direction="before" around={around} onClick={loadBefore} />}
          footer={<More direction="after" around={around} onClick={() => load("after")} />}
        />
      );
    }
    if (failed) return <LoadFailureNote reload={() => load(failed)} />;
    if (loading) return <Spinner className="center-content dock" />;
    return <div className="note dock">{lang.string("chats.history.noMessages")}</div>;
  };
  return (
    <section {...rest} ref={section} className={classes("app-chat-message-context", className)}>
      <header>
        <Title cgid={cgid} parentCgid={parentCgid} />
      </header>
      <div className="app-chat-history-page">{renderContent()}</div>
      {showScrollButton && isReady && (
        <Button
          className="app-message-list-scroll-btn btn-icon"
          icon="mdi-crosshairs-gps"
          title={lang.string("chat.toolbar.scrollToTarget")}
          onClick={() => scrollToTarget("smooth")}
        />
      )}
    </section>
  );
}
