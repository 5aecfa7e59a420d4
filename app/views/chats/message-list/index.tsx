import { type HTMLAttributes, type MouseEvent, memo, type ReactNode, type Ref, use } from "react";
import ErrorBoundary from "@/components/error-boundary";
import replaceable from "@/components/replaceable";
import { chathistoryAPI } from "@/core/chathistory-api";
import { formatContextMenuItems } from "@/core/context-menu/items";
import { showContextMenuWithItems } from "@/core/context-menu-independent";
import type { ChatMessage } from "@/core/im/chat-message";
import { sortChatMessages } from "@/core/im/chat-message/sort";
import { classes } from "@/utils/html-helper";
import { isDiffList } from "@/utils/list-helper";
import ChatMessageListItem from "@/views/chats/chat-message-list-item";
import MessageListItem, { type MessageListItemProps } from "@/views/chats/message-list-item";
import SelectionContext, { type MessageChoice } from "@/views/chats/selection-context";
import { moveBetweenMessages } from "./message-keys";

type Entry = ChatMessage | number;
type ItemProps = Partial<Omit<MessageListItemProps, "message" | "prevMessage">>;

export interface MessageListProps extends HTMLAttributes<HTMLDivElement> {
  /** Either messages or indexes. The first entry determines the type. */
  messagesOrIndexes: readonly (Entry | null | undefined)[];
  cgid?: string;
  needResort?: boolean;
  /** Show the newest first. Only for indexes. */
  reverse?: boolean;
  listItemProps?: ItemProps | ((entry: Entry) => ItemProps);
  header?: ReactNode | (() => ReactNode);
  footer?: ReactNode | (() => ReactNode);
  listRef?: Ref<HTMLDivElement>;
  /** True for the default context menu. */
  bubbleContextMenu?: boolean | ((event: MouseEvent, messageID: number) => unknown);
  unreadMessageIndexes?: ReadonlySet<number> | null | undefined;
  /** Blocks of indexes that are replaced by empty space. */
  restingBlocks?: ReadonlySet<number>;
  /** Hide actions that need the chat's own view. */
  fromHistory?: boolean;
}

const ONLY_IN_CHAT: ReadonlySet<unknown> = new Set([
  "message-retract",
  "message-pin",
  "message-unpin",
  "message-reply",
]);

/**
 * Returns the closest ancestor outside message content, because untrusted content could imitate a
 * message.
 */
function leaveContent(target: Element): Element {
  const around = target.closest("[data-from-content]")?.parentElement;
  return around ? leaveContent(around) : target;
}

/** Returns NaN for a quote, to which the menu of the message around it doesn't apply. */
function findMessageID(target: Element): number {
  const part = leaveContent(target).closest<HTMLElement>(
    ".app-message-replied, .app-message-bubble",
  );
  return Number(part?.dataset.id);
}

/** While messages are being selected, a click anywhere on one only selects it. */
function chooseClicked(event: MouseEvent, choice: MessageChoice): void {
  const target = event.target instanceof Element ? leaveContent(event.target) : null;
  const bubble = target
    ?.closest(".app-message-bubble-item")
    ?.querySelector<HTMLElement>(":scope > .app-message-body > [role=checkbox]");
  if (!bubble) return;
  event.preventDefault();
  event.stopPropagation();
  choice.toggle(Number(bubble.dataset.id));
}

const isEntry = (entry: Entry | null | undefined): entry is Entry => Boolean(entry);
const isIndex = (entry: Entry): entry is number => typeof entry === "number";
const isMessage = (entry: Entry): entry is ChatMessage => typeof entry !== "number";

function arrangeIndexes(
  indexes: readonly number[],
  { needResort, reverse }: Pick<MessageListProps, "needResort" | "reverse">,
): readonly number[] {
  const sorted = needResort ? indexes.toSorted((a, b) => a - b) : indexes;
  const isRising = (sorted[0] ?? 0) < (sorted.at(-1) ?? 0);
  return reverse && isRising ? sorted.toReversed() : sorted;
}

const drawEdge = (edge: ReactNode | (() => ReactNode)): ReactNode =>
  typeof edge === "function" ? edge() : edge;

const propsOf = (entry: Entry, itemProps: MessageListProps["listItemProps"]): ItemProps =>
  (typeof itemProps === "function" ? itemProps(entry) : itemProps) ?? {};

/** Number of indexes that are rendered as one block. */
const BLOCK = 20;
/** In longer lists, blocks out of view aren't laid out. */
const MANY = 4 * BLOCK;
/** Estimated height of a message in pixels. */
const ROW = 54;

interface MessageBlockProps
  extends Pick<MessageListProps, "listItemProps" | "unreadMessageIndexes"> {
  cgid: string;
  indexes: readonly number[];
  /** Index before the first one. 0 if there is none. */
  previous: number;
  name: number;
  isResting: boolean;
}

/**
 * Groups indexes into blocks. An index always belongs to the same block, so that its row isn't
 * created again.
 */
function divideIntoBlocks(indexes: readonly number[]) {
  const blocks: { key: number; previous: number; indexes: number[] }[] = [];
  let previous = 0;
  for (const index of indexes) {
    const key = Math.floor(index / BLOCK);
    const last = blocks.at(-1);
    if (last?.key === key) last.indexes.push(index);
    else blocks.push({ key, previous, indexes: [index] });
    previous = index;
  }
  return blocks;
}

const isSameBlock = (last: MessageBlockProps, next: MessageBlockProps): boolean =>
  last.cgid === next.cgid &&
  last.previous === next.previous &&
  last.isResting === next.isResting &&
  last.listItemProps === next.listItemProps &&
  !isDiffList(last.indexes, next.indexes) &&
  next.indexes.every(
    (index) =>
      Boolean(last.unreadMessageIndexes?.has(index)) ===
      Boolean(next.unreadMessageIndexes?.has(index)),
  );

/** Part of a long message list. Memoized, so that it isn't rendered again when others change. */
const MessageBlock = memo(function MessageBlock({
  cgid,
  indexes,
  previous,
  name,
  isResting,
  listItemProps,
  unreadMessageIndexes,
}: MessageBlockProps) {
  const height = indexes.length * ROW;
  if (isResting)
    return <div data-key={name} className="app-message-block is-resting" style={{ height }} />;
  return (
    <div
      data-key={name}
      className="app-message-block"
      style={{ containIntrinsicHeight: `auto ${height}px` }}
    >
      {indexes.map((index, place) => (
        <ChatMessageListItem
          key={index}
          cgid={cgid}
          messageIndex={index}
          prevMessageIndex={indexes[place - 1] ?? previous}
          unread={unreadMessageIndexes?.has(index) ?? false}
          {...propsOf(index, listItemProps)}
        />
      ))}
    </div>
  );
}, isSameBlock);

function MessageItems({
  messagesOrIndexes,
  cgid = "",
  needResort = false,
  reverse = false,
  listItemProps,
  unreadMessageIndexes,
  restingBlocks,
}: MessageListProps) {
  const entries = messagesOrIndexes.filter(isEntry);
  const [first] = entries;
  if (first === undefined) return null;
  if (isIndex(first)) {
    const indexes = arrangeIndexes(entries.filter(isIndex), { needResort, reverse });
    return divideIntoBlocks(indexes).map(({ key, ...block }) => (
      <MessageBlock
        key={key}
        name={key}
        isResting={restingBlocks?.has(key) ?? false}
        {...block}
        {...{ cgid, listItemProps, unreadMessageIndexes }}
      />
    ));
  }
  const messages = entries.filter(isMessage);
  if (needResort) sortChatMessages(messages);
  return messages.map((message, place) => (
    <ErrorBoundary key={message.gid}>
      <MessageListItem
        message={message}
        prevMessage={messages[place - 1]}
        unread={unreadMessageIndexes?.has(message.index) ?? false}
        {...propsOf(message, listItemProps)}
      />
    </ErrorBoundary>
  ));
}

function MessageList(props: MessageListProps) {
  const {
    messagesOrIndexes,
    cgid: _cgid,
    needResort: _needResort,
    reverse: _reverse,
    listItemProps: _itemProps,
    unreadMessageIndexes: _unread,
    restingBlocks: _resting,
    header,
    footer,
    className,
    listRef,
    bubbleContextMenu,
    fromHistory = true,
    ...rest
  } = props;
  const { choice, startMultiSelection } = use(SelectionContext);
  const showMenu = (event: MouseEvent): void => {
    const target = event.target instanceof Element ? event.target : null;
    if (!target || target.matches("webview, iframe")) return;
    const id = findMessageID(target);
    if (!id) return;
    if (typeof bubbleContextMenu === "function") {
      bubbleContextMenu(event, id);
      return;
    }
    // Search results aren't in the store, so check the rendered messages first.
    const drawn = messagesOrIndexes.find((entry) => typeof entry === "object" && entry?.id === id);
    const message =
      typeof drawn === "object" && drawn
        ? drawn
        : chathistoryAPI.chatMessagesStore.peekCacheItem(id);
    if (!message) return;
    event.preventDefault();
    const options = { copySelect: "first", linkTarget: true } as const;
    const context = {
      event,
      message,
      options,
      ...(startMultiSelection && !choice && { startMultiSelection: () => startMultiSelection(id) }),
    };
    if (!fromHistory) {
      chathistoryAPI.contextMenu.showContextMenu("message", context);
      return;
    }
    const items = chathistoryAPI.contextMenu.getContextMenuItems("message", context);
    const shown = items.filter((item) => !("id" in item && ONLY_IN_CHAT.has(item.id)));
    showContextMenuWithItems("message", formatContextMenuItems(shown), context);
  };
  return (
    <ErrorBoundary>
      <div
        {...rest}
        ref={listRef}
        className={classes("app-message-list", className, {
          "has-many": messagesOrIndexes.length > MANY,
          "is-choosing": Boolean(choice),
        })}
        {...(choice && { onClickCapture: (event) => chooseClicked(event, choice) })}
        {...(bubbleContextMenu && { onContextMenu: showMenu, onKeyDown: moveBetweenMessages })}
      >
        {drawEdge(header)}
        <MessageItems {...props} />
        {drawEdge(footer)}
      </div>
    </ErrorBoundary>
  );
}

export default replaceable("views/chats/MessageList", memo(MessageList));
