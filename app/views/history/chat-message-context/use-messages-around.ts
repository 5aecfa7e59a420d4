import { useCallback, useEffect, useRef, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import { compareInChat } from "@/core/im/chat-message/sort";
import useReconnect from "@/views/common/use-reconnect";

export type Direction = "before" | "after";

interface Around {
  /** Sorted from oldest to newest. */
  readonly messages: readonly ChatMessage[];
  /** Highest place before these messages that isn't loaded yet. 0 if there is none. */
  readonly before: number;
  /** Lowest place after these messages that isn't loaded yet. 0 if there is none. */
  readonly after: number;
}

export interface MessagesAround extends Around {
  readonly loading: Direction | null;
  readonly failed: Direction | null;
  readonly load: (direction: Direction) => void;
}

/**
 * Loads messages in one direction. Continues from the returned range, because some of its messages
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
  const page = await chathistoryAPI.chatMessagesStore.fetchChatMessagesByPage(cgid, {
    pager: { recPerPage: count, pageID: 1, recTotal: count, pageTotal: 1, range },
    reverse: isBefore,
    skipChatFilter: true,
    failOnError: true,
  });
  const found = page.list.filter((message) => message !== undefined).sort(compareInChat);
  const next = page.list.length < count ? undefined : page.range;
  if (isBefore) {
    const before = next ? next[0] - 1 : 0;
    return { ...around, before, messages: [...found, ...around.messages] };
  }
  const after = next ? next[1] + 1 : 0;
  return { ...around, after, messages: [...around.messages, ...found] };
}

/** The state before anything is loaded. The first page also contains the message itself. */
const startAt = (place: number): Around => ({ messages: [], before: place - 1, after: place });

/** State of loading for one message. Results are ignored once another message is shown. */
interface Reading {
  readonly cgid: string;
  readonly target: number;
  /** Undefined until the first messages are loaded. */
  around?: Around;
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
      if (!current || current.around?.[direction] === 0) return;
      const { cgid: gid, target: id } = current;
      const isFirst = !current.around;
      const tell = (loading: Direction | null, failed: Direction | null): void => {
        if (reading.current !== current) return;
        setShown({ target: id, around: current.around ?? startAt(id), loading, failed });
      };
      tell(direction, null);
      try {
        const { chatMessagesStore } = chathistoryAPI;
        const around = current.around ?? startAt(await chatMessagesStore.findPlace(gid, id));
        const count = isFirst ? pageSize + 1 : pageSize;
        current.around = await addMessages(gid, around, direction, count);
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
    reading.current = { cgid, target };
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
