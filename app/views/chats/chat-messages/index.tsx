import {
  type HTMLAttributes,
  type KeyboardEvent,
  memo,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
} from "react";
import Button from "@/components/button";
import Icon from "@/components/icon";
import { pressable } from "@/components/pressable";
import replaceable from "@/components/replaceable";
import ScrollList, { type ScrollInfo } from "@/components/scroll-list";
import Spinner from "@/components/spinner";
import { events } from "@/core/events";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { onSendChatMessages } from "@/core/im/im-server/events";
import { classes, scrollIntoView } from "@/utils/html-helper";
import { countText } from "@/views/chats/chat-avatar";
import { hasSendBox } from "@/views/chats/chat-sendbox/has-send-box";
import MessageList from "@/views/chats/message-list";
import useChat from "@/views/chats/use-chat";
import useChatMessagesList from "@/views/chats/use-chat/use-chat-messages-list";
import useLang from "@/views/common/use-lang";
import useToday, { useTimeOffset } from "@/views/common/use-today";
import useUserConfig from "@/views/common/use-user-config";
import useReadingPlace, { loadOlder } from "./use-reading-place";
import useUnseenMessages from "./use-unseen-messages";

export interface ChatMessagesProps extends HTMLAttributes<HTMLDivElement> {
  gid: string;
}

/** Space above the date when the list scrolls to it, in pixels. */
const DAY_MARGIN = 10;

interface LoadRowProps {
  gid: string;
  loading: boolean;
  canLoadMore: boolean;
}

function LoadRow({ gid, loading, canLoadMore }: LoadRowProps) {
  const [lang] = useLang();
  const more = { onClick: () => loadOlder(gid) };
  return (
    <div className="app-message-list-load center-content muted">
      {loading ? (
        <Spinner iconSize={18} />
      ) : canLoadMore ? (
        <a {...more} {...pressable(more, "button")}>
          ― {lang.string("chat.loadMoreMessage")} ―
        </a>
      ) : (
        <span>― {lang.string("chat.noMoreMessage")} ―</span>
      )}
    </div>
  );
}

function EmptyNote({ gid }: { gid: string }) {
  const [lang] = useLang();
  return (
    <div className="app-message-list-empty note dock">
      <Icon name="message-outline" />
      <span>{lang.string(hasSendBox(gid) ? "chat.noMessages" : "chats.history.noMessages")}</span>
    </div>
  );
}

/** Shows the date of the messages in view. The text is copied from the divider above them. */
function DayBadge({ day }: { day: HTMLElement }) {
  useLang();
  useToday();
  const [text, setText] = useState(day.textContent);
  // When the language or the current day changes, the divider has its new text only after
  // rendering.
  useLayoutEffect(() => setText(day.textContent));
  if (!text) return null;
  const place = { behavior: "smooth", block: "start", offset: DAY_MARGIN } as const;
  const press = { onClick: () => scrollIntoView(day, place) };
  return (
    <a className="app-message-list-date-badge" {...press} {...pressable(press, "button")}>
      {text}
    </a>
  );
}

interface JumpButtonProps {
  gid: string;
  unseen: ReadonlySet<number>;
  onClick: () => void;
}

/** Scrolls to the newest messages, and shows how many have arrived in the meantime. */
function JumpButton({ gid, unseen, onClick }: JumpButtonProps) {
  const [lang] = useLang();
  const [chat] = useChat(gid);
  const isReversed = chat?.isNotification ?? false;
  const colour = chat?.isMuteOrHidden ? "blue" : "red";
  return (
    <Button
      className={classes("app-message-list-scroll-btn btn-icon", { "at-top": isReversed })}
      icon={isReversed ? "arrow-up-thick" : "arrow-down-thick"}
      title={lang.string(isReversed ? "chat.toolbar.scrollToTop" : "chat.toolbar.scrollToBottom")}
      onClick={onClick}
    >
      {unseen.size > 0 && (
        <span className={`label badge -rounded-full ${colour}`}>{countText(unseen.size)}</span>
      )}
    </Button>
  );
}

/** Maximum time in milliseconds that a chat stays empty while its newest messages are loading. */
const PATIENCE = 500;

/** Returns whether the newest messages are loaded, so that the chat can be shown at once. */
function useFirstLoad(isLoading: boolean): boolean {
  const [isOver, setOver] = useState(!isLoading);
  if (!isLoading && !isOver) setOver(true);
  useEffect(() => {
    if (isOver) return undefined;
    const timer = setTimeout(() => setOver(true), PATIENCE);
    return () => clearTimeout(timer);
  }, [isOver]);
  return isOver;
}

/** Shift would select from the caret in the send box, and the next letter would replace the draft. */
function forgetOtherSelection(list: Element): void {
  const selection = getSelection();
  if (!list.contains(selection?.anchorNode ?? null)) selection?.removeAllRanges();
}

/** The browser would select the whole window, and could then copy nothing. */
function selectAll(event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey, currentTarget } = event;
  if (key.toLowerCase() !== "a" || !(ctrlKey || metaKey)) return;
  event.preventDefault();
  getSelection()?.selectAllChildren(currentTarget);
}

function MessagesPane({ gid, className, ...rest }: ChatMessagesProps) {
  const [chat] = useChat(gid);
  const { list, localMessages, loading, canLoadMore } = useChatMessagesList(gid);
  const isReady = useFirstLoad(loading);
  const reading = useReadingPlace(gid, list);
  const { scroller, flow, isAtNewest, restingBlocks, day, follow, goToNewest } = reading;
  const unseen = useUnseenMessages(gid, list, isAtNewest);
  const font = useUserConfig("ui.chat.fontSize");
  const isReversed = chat?.isNotification ?? false;
  useEffect(() => {
    const id = onSendChatMessages((_, target) => {
      if (target.gid !== gid) return;
      goToNewest(false);
      chatMessagesListStore.shrinkList(gid);
    });
    return () => {
      events.off(id);
    };
  }, [gid, goToNewest]);

  const entries = useMemo(
    // Leave out messages that don't exist any more, so that they cause no gap.
    () =>
      isReady
        ? [...list.filter((index) => !chatMessagesStore.isNowhere(gid, index)), ...localMessages]
        : [],
    [gid, list, localMessages, isReady],
  );
  const isEmpty = entries.length === 0 && !canLoadMore;
  const loadRow = useMemo(
    () => isReady && !isEmpty && <LoadRow gid={gid} loading={loading} canLoadMore={canLoadMore} />,
    [gid, loading, canLoadMore, isEmpty, isReady],
  );
  const handleScroll = (info: ScrollInfo): void => {
    follow(info);
    if (canLoadMore && info.isStickiedAtEnd) loadOlder(gid);
  };
  return (
    <ScrollList
      className={classes("app-chat-messages white", className)}
      stickyToBottom={!isReversed}
      onScroll={handleScroll}
      onMouseDown={(event) => event.shiftKey && forgetOtherSelection(event.currentTarget)}
      onKeyDown={selectAll}
      ref={scroller}
      customView={
        <>
          {isEmpty && <EmptyNote gid={gid} />}
          {day && <DayBadge day={day} />}
          {!isAtNewest && <JumpButton gid={gid} unseen={unseen} onClick={() => goToNewest(true)} />}
        </>
      }
    >
      <MessageList
        {...rest}
        listRef={flow}
        cgid={gid}
        reverse={isReversed}
        className={`user-selectable use-font-size-${font?.size ?? 13}`}
        messagesOrIndexes={entries}
        header={isReversed ? null : loadRow}
        footer={isReversed ? loadRow : null}
        restingBlocks={restingBlocks}
        unreadMessageIndexes={isAtNewest ? null : unseen}
        bubbleContextMenu
        fromHistory={false}
      />
    </ScrollList>
  );
}

/** Message list of a chat. It opens at the newest message or at the last reading position. */
const ChatMessages = ({ gid, ...rest }: ChatMessagesProps) => (
  <MessagesPane key={`${gid} ${useTimeOffset()}`} gid={gid} {...rest} />
);

export default replaceable("views/chats/ChatMessages", memo(ChatMessages));
