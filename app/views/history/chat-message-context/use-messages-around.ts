import { useCallback, useEffect, useRef, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import useReconnect from "@/views/common/use-reconnect";

export type Direction = "before" | "after";

interface Around {
  /** Sorted from oldest to newest. */
  readonly messages: readonly ChatMessage[];
  /** Highest id before these messages that isn't loaded yet. 0 if there is none. */
  readonly before: number;
  /** Lowest id after these messages that isn't loaded yet. 0 if there is none. */
  readonly after: number;
}

export interface MessagesAround extends Around {
  readonly loading: Direction | null;
  readonly failed: Direction | null;
  readonly load: (direction: Direction) => void;
}

/**
 * Loads messages in one direction. Continues from the returned ids, because some of their messages
 * may not exist any more.
 */
async function addMessages(
  cgid: string,
  around: Around,
  direction: Direction,
  count: number,
): Promise<Around> {
  const isBefore = direction === "before";
  const range = isBefore
    ? ([0, around.before] as const)
    : ([around.after, Number.MAX_SAFE_INTEGER] as const);
  const { ids = [], list } = await chathistoryAPI.chatMessagesStore.fetchChatMessagesByPage(cgid, {
    pager: { recPerPage: count, pageID: 1, recTotal: count, pageTotal: 1, range },
    reverse: isBefore,
    skipChatFilter: true,
    failOnError: true,
  });
  const found = list.filter((message) => message !== undefined).sort((a, b) => a.id - b.id);
  const isEnd = ids.length < count;
  if (isBefore) {
    const before = isEnd ? 0 : Math.min(...ids) - 1;
    return { ...around, before, messages: [...found, ...around.messages] };
  }
  const after = isEnd ? 0 : Math.max(...ids) + 1;
  return { ...around, after, messages: [...around.messages, ...found] };
}

/** The state before anything is loaded. The first page also contains the message itself. */
const startAt = (target: number): Around => ({ messages: [], before: target - 1, after: target });

/** State of loading for one message. Results are ignored once another message is shown. */
interface Reading {
  readonly cgid: string;
  readonly target: number;
  around: Around;
}

/** Returns the messages around a message, and loads more on request. */
export default function useMessagesAround(
  cgid: string,
  target: number,
  pageSize: number,
): MessagesAround {
  const reading = useRef<Reading>(null);
  const [shown, setShown] = useState(() => ({
    target,
    around: startAt(target),
    loading: "after" as Direction | null,
    failed: null as Direction | null,
  }));

  const load = useCallback(
    async (direction: Direction): Promise<void> => {
      const { current } = reading;
      if (!current || current.around[direction] === 0) return;
      const { around } = current;
      const isFirst = direction === "after" && around.after === current.target;
      const tell = (loading: Direction | null, failed: Direction | null): void => {
        if (reading.current !== current) return;
        setShown({ target: current.target, around: current.around, loading, failed });
      };
      tell(direction, null);
      try {
        const count = isFirst ? pageSize + 1 : pageSize;
        current.around = await addMessages(current.cgid, around, direction, count);
      } catch (error) {
        console.warn("The messages before and after a search result can't be loaded.", error);
        tell(null, direction);
        return;
      }
      const isMissingBefore = isFirst && current.around.before > 0;
      if (isMissingBefore && reading.current === current) await load("before");
      else tell(null, null);
    },
    [pageSize],
  );
  useEffect(() => {
    reading.current = { cgid, target, around: startAt(target) };
    void load("after");
    return () => {
      reading.current = null;
    };
  }, [cgid, target, load]);

  const current =
    shown.target === target
      ? shown
      : { around: startAt(target), loading: "after" as const, failed: null };
  const { around, loading, failed } = current;
  useReconnect(failed !== null, () => {
    if (failed) void load(failed);
  });
  return {
    ...around,
    loading,
    failed,
    load: (direction) => {
      if (!loading) void load(direction);
    },
  };
}
