import { type RefObject, useCallback, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { listRestingInView } from "@/views/chats/message-list/message-rows";

/** Whoever goes back and forth between two chats finds both drawn. */
const REST_AFTER = 1000;
/** Removing is quicker than drawing. */
const RESTED_AT_ONCE = 8;
/** A window that has much to do goes on all the same. */
const LONGEST_WAIT = 100;

/** Repeats a step until it answers false. The answer ends that. */
function repeatWhenIdle(step: () => boolean): () => void {
  const wait = () => requestIdleCallback(run, { timeout: LONGEST_WAIT });
  const run = (): void => {
    if (step()) request = wait();
  };
  let request = wait();
  return () => cancelIdleCallback(request);
}

export interface RestingOptions {
  readonly flow: RefObject<Element | null>;
  /** Whether the chat is on the screen. */
  readonly isShown: boolean;
  /** The blocks that nobody misses who comes back to their place, the farthest first. */
  readonly findFar: () => readonly number[];
  /** Called once they are gone from the page. Answers whether the chat's list has lost them, too. */
  readonly shorten: () => boolean;
}

export interface RestingBlocks {
  /** The keys of those that aren't drawn. */
  readonly resting: ReadonlySet<number>;
  /** Draws what has come into view. */
  readonly wakeSeen: () => void;
}

/**
 * Thousands of messages that somebody has read back in a chat slow down all other chats as long as they are
 * in the page. While the chat is hidden, only those around the reader's place are drawn; the others come
 * back with it, the nearest first.
 */
export default function useRestingBlocks(options: RestingOptions): RestingBlocks {
  const { flow, isShown, findFar, shorten } = options;
  const [resting, setResting] = useState<ReadonlySet<number>>(new Set());
  /** In the order in which they were put to rest. */
  const keys = useRef<readonly number[]>([]);
  const rest = useCallback((next: readonly number[]): void => {
    keys.current = next;
    setResting(new Set(next));
  }, []);

  useEffect(() => {
    if (isShown) {
      return repeatWhenIdle(() => {
        if (keys.current.length > 0) rest(keys.current.slice(0, -1));
        return keys.current.length > 0;
      });
    }
    let stop = (): void => {};
    const timer = setTimeout(() => {
      const waiting = findFar().filter((key) => !keys.current.includes(key));
      stop = repeatWhenIdle(() => {
        if (waiting.length > 0) {
          rest([...keys.current, ...waiting.splice(0, RESTED_AT_ONCE)]);
          return true;
        }
        if (keys.current.length > 0 && shorten()) rest([]);
        return false;
      });
    }, REST_AFTER);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [isShown, findFar, shorten, rest]);

  const wakeSeen = useCallback((): void => {
    if (keys.current.length === 0 || !flow.current) return;
    const seen = new Set(listRestingInView(flow.current));
    // Before anybody sees an empty place.
    if (seen.size > 0) flushSync(() => rest(keys.current.filter((key) => !seen.has(key))));
  }, [flow, rest]);
  return { resting, wakeSeen };
}
