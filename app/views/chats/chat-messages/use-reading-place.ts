import {
  type RefCallback,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import type { ScrollInfo, ScrollListHandle } from "@/components/scroll-list";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { setChatCacheState, takeOutChatCacheState } from "@/core/im/im-ui";
import { sendContentToChat } from "@/core/im/send-box-bridge";
import { boundsOf } from "@/utils/page-zoom";
import {
  leadScrollKeysToMessages,
  leadTabToMessages,
  leadTextToSendBox,
} from "@/views/chats/message-list/message-keys";
import {
  findRow,
  holdSelection,
  listFarBlocks,
  walkRows,
} from "@/views/chats/message-list/message-rows";
import {
  findList,
  findReadingPlace,
  findTop,
  keepReadingPlace,
  type ReadingPlace,
} from "./reading-place";
import useRestingBlocks from "./use-resting-blocks";

/**
 * Time in milliseconds after which messages and pictures have their final height, so that the
 * remaining space can be measured.
 */
const SETTLED = 1500;

/**
 * Number of messages that stay in the list of a hidden chat at its newest end. Enough to fill any
 * window.
 */
const KEPT = 60;

/** Maximum number of older messages that are loaded to restore a reading position. */
const LONGEST_WAY = 500;

/** Reading position that is saved when the pane is unmounted. */
interface SavedPlace extends ReadingPlace {
  readonly index: number;
}

const isSavedPlace = (value: unknown): value is SavedPlace =>
  typeof value === "object" && value !== null && "elementID" in value && "index" in value;

const indexOf = ({ elementID }: ReadingPlace): number | undefined =>
  chatMessagesStore.peekCacheItem(Number(elementID.replace("message-", "")))?.index;

export const loadOlder = (gid: string): void => {
  chatMessagesListStore.loadMoreList(gid).catch(console.warn);
};

const findFirst = (gid: string): number => chatMessagesListStore.getList(gid).list[0] ?? 0;

async function loadBackTo(gid: string, index: number): Promise<void> {
  const first = findFirst(gid);
  if (first <= index) return;
  await chatMessagesListStore.loadMoreList(gid, Math.ceil(first - index) + 1);
  // If another request was running, it has loaded fewer messages.
  if (findFirst(gid) < first) await loadBackTo(gid, index);
}

/** Returns the date divider for the messages at the top of the view. */
function findDay(scroller: ScrollListHandle, flow: Element): HTMLElement | null {
  const top = findTop(scroller, flow);
  if (top === null) return null;
  // Walk back from the first visible row. Searching all dividers would be too slow for each scroll
  // event.
  const rows = walkRows(flow, top);
  let row: Node | null = rows.currentNode;
  if (row instanceof Element && boundsOf(row).top > top) row = rows.previousSibling();
  while (row instanceof Element && !row.classList.contains("app-message-divider")) {
    row = rows.previousSibling();
  }
  return row instanceof HTMLElement ? row : null;
}

/** Loads older messages until the pane is filled. */
function useFilling(
  gid: string,
  scroller: RefObject<ScrollListHandle | null>,
  flow: RefObject<Element | null>,
): () => void {
  const timer = useRef<ReturnType<typeof setTimeout> | undefined>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  return useCallback(() => {
    const isShort = (): boolean =>
      Boolean(findList(flow.current)?.clientHeight) &&
      !scroller.current?.scrollInfo.scrollbarShowed;
    if (timer.current !== undefined || !isShort()) return;
    timer.current = setTimeout(() => {
      timer.current = undefined;
      if (isShort() && chatMessagesListStore.getList(gid).canLoadMore) loadOlder(gid);
    }, SETTLED);
  }, [gid, scroller, flow]);
}

export interface Reading {
  readonly scroller: RefObject<ScrollListHandle | null>;
  readonly flow: RefCallback<HTMLDivElement>;
  readonly isAtNewest: boolean;
  /** Blocks of messages that are far from the reading position and currently not rendered. */
  readonly restingBlocks: ReadonlySet<number>;
  readonly day: HTMLElement | null;
  readonly follow: (info: ScrollInfo) => void;
  readonly goToNewest: (isAnimated: boolean) => void;
}

/**
 * Keeps the reading position in a chat when messages are added or removed, and when the pane is
 * unmounted and mounted again.
 */
export default function useReadingPlace(gid: string, list: readonly number[]): Reading {
  const scroller = useRef<ScrollListHandle>(null);
  const flow = useRef<HTMLDivElement>(null);
  const place = useRef<ReadingPlace | null>(null);
  /** Saved reading position that still has to be restored. */
  const goal = useRef<SavedPlace | null>(null);
  const isCorrecting = useRef(false);
  const [isAtNewest, setAtNewest] = useState(true);
  const [isShown, setShown] = useState(true);
  const [day, setDay] = useState<HTMLElement | null>(null);
  const fill = useFilling(gid, scroller, flow);

  const showDay = useCallback((): void => {
    // Keep the date while the chat is hidden, because nothing can be measured.
    if (scroller.current && findList(flow.current)?.clientHeight && flow.current) {
      setDay(findDay(scroller.current, flow.current));
    }
  }, []);
  const findFar = useCallback((): readonly number[] => {
    const { current: element } = flow;
    // The reading position isn't known until it has been restored.
    if (!element || goal.current) return [];
    const isNewestLast = scroller.current?.scrollInfo.stickyToBottom;
    const newest = isNewestLast ? element.lastElementChild : element.firstElementChild;
    const read = place.current ? findRow(element, place.current.elementID) : newest;
    return read ? listFarBlocks(element, read, day) : [];
  }, [day]);
  const shorten = useCallback((): boolean => {
    const { isStickiedAtBegin, stickyToBottom } = scroller.current?.scrollInfo ?? {};
    // Notifications are all loaded at the start and can't be loaded again.
    if (!isStickiedAtBegin || !stickyToBottom) return false;
    chatMessagesListStore.shrinkList(gid, KEPT);
    return true;
  }, [gid]);
  const { resting: restingBlocks, wakeSeen } = useRestingBlocks({
    flow,
    isShown,
    findFar,
    shorten,
  });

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
    if (goal.current) loadBackTo(gid, goal.current.index).catch(console.warn);
  }, [gid, list]);

  /**
   * Saves the current reading position, preferably that of the message to which the list was
   * scrolled.
   */
  const remember = useCallback((sought?: unknown): void => {
    if (!scroller.current || !flow.current) return;
    const { isStickiedAtBegin } = scroller.current.scrollInfo;
    // While a reading position is being restored, the newest messages don't count as seen.
    setAtNewest(isStickiedAtBegin && goal.current === null);
    const target = sought instanceof Element ? sought : null;
    place.current = isStickiedAtBegin
      ? null
      : findReadingPlace(scroller.current, flow.current, target);
  }, []);

  /**
   * Loads older messages again to restore a reading position, because lists drop them while a chat
   * is hidden or after a long time offline. Returns false if the position can't be restored.
   */
  const goBack = useCallback(
    (left: ReadingPlace): boolean => {
      const index = indexOf(left);
      const first = findFirst(gid);
      if (!index || first <= index || first - index > LONGEST_WAY) return false;
      goal.current = { ...left, index };
      // At any other position, the list would treat this as scrolling by the user.
      scroller.current?.scrollToBegin(false);
      loadBackTo(gid, index).catch(console.warn);
      return true;
    },
    [gid],
  );

  useLayoutEffect(() => {
    const element = flow.current;
    const listElement = findList(element);
    if (!element || !listElement) return undefined;
    const keep = (): void => {
      setShown(listElement.clientHeight > 0);
      const wanted = goal.current ?? place.current;
      if (scroller.current && wanted) {
        isCorrecting.current = true;
        const isKept = keepReadingPlace(scroller.current, element, wanted);
        if (isKept && goal.current) {
          place.current = goal.current;
          goal.current = null;
        } else if (!isKept && !goal.current && listElement.clientHeight > 0) {
          if (!goBack(wanted)) remember();
        }
        isCorrecting.current = false;
      }
      showDay();
      fill();
    };
    const sizes = new ResizeObserver(keep);
    sizes.observe(element);
    sizes.observe(listElement);
    // The list was asked to scroll to an element. That replaces the saved reading position.
    const seek = (event: Event): void => {
      if (listElement.clientHeight === 0 || !(event instanceof CustomEvent)) return;
      scroller.current?.settle?.();
      remember(event.detail?.[1]);
    };
    listElement.addEventListener("scrolllist", seek);
    const releases = [
      holdSelection(element),
      leadTabToMessages(element, listElement),
      leadScrollKeysToMessages(listElement, scroller),
      leadTextToSendBox(listElement, () => sendContentToChat("", { cgid: gid })),
    ];
    return () => {
      for (const release of releases) release();
      sizes.disconnect();
      listElement.removeEventListener("scrolllist", seek);
    };
  }, [gid, showDay, fill, goBack, remember]);

  const takeFlow = useCallback((element: HTMLDivElement | null): void => {
    flow.current = element;
  }, []);
  const follow = useCallback(
    ({ isStickiedAtBegin }: ScrollInfo): void => {
      wakeSeen();
      showDay();
      if (!isStickiedAtBegin && isCorrecting.current) return;
      const index = place.current && indexOf(place.current);
      // The list was shortened, and its new size will restore the position.
      if (index && index < findFirst(gid) && !goal.current) return;
      if (!isStickiedAtBegin) goal.current = null;
      remember();
    },
    [gid, showDay, remember, wakeSeen],
  );
  const goToNewest = useCallback((isAnimated: boolean): void => {
    goal.current = null;
    place.current = null;
    setAtNewest(true);
    scroller.current?.scrollToBegin(isAnimated);
  }, []);
  return { scroller, flow: takeFlow, isAtNewest, restingBlocks, day, follow, goToNewest };
}
