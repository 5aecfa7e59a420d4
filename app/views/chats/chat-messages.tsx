import {
  type HTMLAttributes,
  memo,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import Button from "@/components/button";
import { pressable } from "@/components/pressable";
import ScrollList, { type ScrollInfo, type ScrollListHandle } from "@/components/scroll-list";
import Spinner from "@/components/spinner";
import { events } from "@/core/events";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { onSendChatMessages } from "@/core/im/im-events";
import { setChatCacheState, takeOutChatCacheState } from "@/core/im/im-ui";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import useUserConfig from "@/views/common/use-user-config";
import { countText } from "./chat-avatar";
import MessageList from "./message-list";
import {
  findFirstBelow,
  findReadingPlace,
  keepReadingPlace,
  type ReadingPlace,
} from "./reading-place";
import useChat from "./use-chat";
import useChatMessagesList from "./use-chat-messages-list";

export interface ChatMessagesProps extends HTMLAttributes<HTMLDivElement> {
  gid: string;
}

/** When a chat opens, its messages may not fill the pane; by then they have been drawn. */
const SETTLED = 1500;
const BADGE_MARGIN = 10;
const NONE: ReadonlySet<number> = new Set();

/** What is kept of a pane that goes while somebody reads back in it. */
interface SavedPlace extends ReadingPlace {
  readonly index: number;
}

const isSavedPlace = (value: unknown): value is SavedPlace =>
  typeof value === "object" && value !== null && "elementID" in value && "index" in value;

const indexOf = ({ elementID }: ReadingPlace): number | undefined =>
  chatMessagesStore.peekCacheItem(Number(elementID.replace("message-", "")))?.index;

const loadOlder = (gid: string, length?: number): void => {
  chatMessagesListStore.loadMoreList(gid, length).catch(console.warn);
};

/** The unread messages that came while somebody was reading further up. */
function usePendingUnread(gid: string, isAtNewest: boolean): ReadonlySet<number> {
  const holder = useChat(gid);
  const [pending, setPending] = useState(NONE);
  useEffect(() => {
    const [chat] = holder;
    if (!chat) return;
    if (!isAtNewest) {
      if (!chat.hasUnreadMessages) return;
      const unread = [...chat.unreadMessageIndexes];
      setPending((held) =>
        unread.every((index) => held.has(index)) ? held : new Set([...held, ...unread]),
      );
      return;
    }
    if (chat.hasUnreadMessages || chat.fileSavedNoticeCount) {
      chatsStore.muteChatUnreadMessages(gid, { windowMustFocus: true, mustActive: true });
    }
    setPending(NONE);
  }, [gid, holder, isAtNewest]);
  return pending;
}

/** Keeps the text in view where it is, also when its pane goes and comes back. */
function useReadingPlace(gid: string, list: readonly number[], onMove: () => void) {
  const scroller = useRef<ScrollListHandle>(null);
  const flow = useRef<HTMLDivElement>(null);
  const place = useRef<ReadingPlace | null>(null);
  /** Where somebody left off, until it has been reached again. */
  const goal = useRef<SavedPlace | null>(null);
  const [isAtNewest, setAtNewest] = useState(false);

  const note = useCallback((): void => {
    if (!scroller.current || !flow.current) return;
    const { isStickiedAtBegin } = scroller.current.scrollInfo;
    place.current = isStickiedAtBegin ? null : findReadingPlace(scroller.current, flow.current);
    onMove();
  }, [onMove]);

  useLayoutEffect(() => {
    const saved = takeOutChatCacheState(gid, "scrollPos");
    if (isSavedPlace(saved)) goal.current = saved;
    setAtNewest(goal.current === null);
    return () => {
      const left = goal.current ?? place.current;
      const index = left && indexOf(left);
      if (left && index) setChatCacheState(gid, { scrollPos: { ...left, index } });
    };
  }, [gid]);

  useLayoutEffect(() => {
    const wanted = goal.current;
    const [first] = list;
    if (wanted && first !== undefined && first > wanted.index) {
      loadOlder(gid, Math.ceil(first - wanted.index) + 1);
    }
  }, [gid, list]);

  useLayoutEffect(() => {
    const element = flow.current;
    if (!element) return undefined;
    const keep = (): void => {
      if (!scroller.current) return;
      const wanted = goal.current ?? place.current;
      if (wanted && keepReadingPlace(scroller.current, element, wanted)) goal.current = null;
      note();
    };
    const sizes = new ResizeObserver(keep);
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [note]);

  const follow = useCallback(
    ({ isStickiedAtBegin }: ScrollInfo): void => {
      setAtNewest(isStickiedAtBegin);
      note();
    },
    [note],
  );
  const goToNewest = useCallback((isAnimated: boolean): void => {
    goal.current = null;
    place.current = null;
    setAtNewest(true);
    scroller.current?.scrollToBegin(isAnimated);
  }, []);
  return { scroller, flow, isAtNewest, follow, goToNewest };
}

/** The day of the messages at the top of the view. */
function useDateBadge() {
  const [divider, setDivider] = useState<HTMLElement | null>(null);
  const flow = useRef<HTMLElement | null>(null);
  const update = useCallback((): void => {
    const top = flow.current?.closest(".scroll-list")?.getBoundingClientRect().top;
    if (!flow.current || top === undefined) return;
    const dividers = flow.current.getElementsByClassName("app-message-divider");
    const above = dividers[findFirstBelow(dividers, top, "top") - 1];
    setDivider(above instanceof HTMLElement ? above : null);
  }, []);
  return { divider, flow, update };
}

function LoadRow({
  gid,
  loading,
  canLoadMore,
}: { gid: string } & Record<"loading" | "canLoadMore", boolean>) {
  const [lang] = useLang();
  if (loading) return <Spinner className="app-message-list-load" iconSize={18} />;
  const more = { onClick: () => loadOlder(gid) };
  return (
    <div className="app-message-list-load center-content muted">
      {canLoadMore ? (
        <a {...more} {...pressable(more, "button")}>
          ― {lang.string("chat.loadMoreMessage")} ―
        </a>
      ) : (
        <span>― {lang.string("chat.noMoreMessage")} ―</span>
      )}
    </div>
  );
}

function JumpButton({
  gid,
  pending,
  onClick,
}: {
  gid: string;
  pending: ReadonlySet<number>;
  onClick: () => void;
}) {
  const [lang] = useLang();
  const [chat] = useChat(gid);
  const isReversed = chat?.isNotification ?? false;
  const colour = chat?.isMuteOrHidden ? "blue" : chat?.hasUnreadMessages ? "red" : "yellow";
  return (
    <Button
      className={classes("app-message-list-scroll-btn", { "at-top": isReversed })}
      icon={isReversed ? "arrow-up-thick" : "arrow-down-thick"}
      title={lang.string(isReversed ? "chat.toolbar.scrollToTop" : "chat.toolbar.scrollToBottom")}
      onClick={onClick}
    >
      {pending.size > 0 && (
        <span className={`label badge -rounded-full ${colour}`}>{countText(pending.size)}</span>
      )}
    </Button>
  );
}

function MessagesPane({ gid, className, ...rest }: ChatMessagesProps) {
  const [chat] = useChat(gid);
  const { list, localMessages, loading, canLoadMore } = useChatMessagesList(gid);
  const font = useUserConfig("ui.chat.fontSize");
  const badge = useDateBadge();
  const { scroller, flow, isAtNewest, follow, goToNewest } = useReadingPlace(
    gid,
    list,
    badge.update,
  );
  const pending = usePendingUnread(gid, isAtNewest);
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
  // Again after each load that didn't fill the pane.
  useEffect(() => {
    if (!canLoadMore || loading) return undefined;
    const timer = setTimeout(() => {
      if (!scroller.current?.scrollInfo.scrollbarShowed) loadOlder(gid);
    }, SETTLED);
    return () => clearTimeout(timer);
  }, [gid, canLoadMore, loading, scroller]);

  const entries = useMemo(
    // A message that nobody has any more leaves no gap between its neighbours.
    () => [...list.filter((index) => !chatMessagesStore.isNowhere(gid, index)), ...localMessages],
    [gid, list, localMessages],
  );
  const loadRow = useMemo(
    () => <LoadRow gid={gid} loading={loading} canLoadMore={canLoadMore} />,
    [gid, loading, canLoadMore],
  );
  const takeFlow = useCallback(
    (element: HTMLDivElement | null): void => {
      flow.current = element;
      badge.flow.current = element;
    },
    [flow, badge.flow],
  );
  const handleScroll = (info: ScrollInfo): void => {
    follow(info);
    if (canLoadMore && (info.isStickiedAtEnd || !info.scrollbarShowed)) loadOlder(gid);
  };
  const showDay = {
    onClick: () =>
      void scroller.current?.scrollToElement?.(badge.divider, {
        behavior: "smooth",
        block: "start",
        offset: BADGE_MARGIN,
      }),
  };
  return (
    <ScrollList
      className={classes("app-chat-messages white", className)}
      stickyToBottom={!isReversed}
      onScroll={handleScroll}
      ref={scroller}
      customView={
        <>
          {badge.divider?.textContent && (
            <a
              className="app-message-list-date-badge"
              {...showDay}
              {...pressable(showDay, "button")}
            >
              {badge.divider.textContent}
            </a>
          )}
          {!isAtNewest && (
            <JumpButton gid={gid} pending={pending} onClick={() => goToNewest(true)} />
          )}
        </>
      }
    >
      <MessageList
        {...rest}
        listRef={takeFlow}
        cgid={gid}
        reverse={isReversed}
        className={`user-selectable use-font-size-${font?.size ?? 13}`}
        messagesOrIndexes={entries}
        header={isReversed ? null : loadRow}
        footer={isReversed ? loadRow : null}
        unreadMessageIndexes={isAtNewest ? null : pending}
        bubbleContextMenu
        fromHistory={false}
      />
    </ScrollList>
  );
}

/** The messages of one chat, scrolled to the newest or to where somebody left off reading. */
const ChatMessages = ({ gid, ...rest }: ChatMessagesProps) => (
  <MessagesPane key={gid} gid={gid} {...rest} />
);

export default memo(ChatMessages);
