import { type RefObject, useCallback, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { listRestingInView } from "@/views/chats/message-list/message-rows";

/**
 * Delay in milliseconds before a hidden chat is reduced, so that switching between two chats stays
 * fast.
 */
const REST_AFTER = 1000;
/**
 * Blocks that are removed in one step. Removing is faster than rendering, for which each step
 * handles one block.
 */
const RESTED_AT_ONCE = 8;
/** Time in milliseconds after which a step runs even if the window is busy. */
const LONGEST_WAIT = 100;

/** Repeats a step in idle time until it returns false. Returns a function that cancels it. */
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
  /** Returns the blocks that aren't needed around the reading position, the farthest first. */
  readonly findFar: () => readonly number[];
  /**
   * Called after the blocks were removed from the page. Returns whether the chat's message list was
   * shortened, too.
   */
  readonly shorten: () => boolean;
}

export interface RestingBlocks {
  /** Keys of the blocks that aren't rendered. */
  readonly resting: ReadonlySet<number>;
  /** Renders blocks that have been scrolled into view. */
  readonly wakeSeen: () => void;
}

/**
 * Removes most messages of a hidden chat from the page, because thousands of them slow down all
 * other chats. Only those around the reading position stay. The others are rendered again when the
 * chat is shown, the nearest first.
 */
export default function useRestingBlocks(options: RestingOptions): RestingBlocks {
  const { flow, isShown, findFar, shorten } = options;
  const [resting, setResting] = useState<ReadonlySet<number>>(new Set());
  /** In the order in which they were removed. */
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
    // Render synchronously, so that no empty space is visible.
    if (seen.size > 0) flushSync(() => rest(keys.current.filter((key) => !seen.has(key))));
  }, [flow, rest]);
  return { resting, wakeSeen };
}
