import { useEffect, useMemo, useState } from "react";
import { chatsStore } from "@/core/im/chats-store";

/** Sorts all chats, so it must only be called after a notification, not while rendering. */
const readNames = (): string =>
  chatsStore
    .getRecentChats({ maxRecentTime: 0 })
    .map(({ gid }) => gid)
    .join(",");

const toGids = (names: string): readonly string[] => names.split(",").filter(Boolean);

/** The current list of recent chats. Undefined while no component shows it. */
let shown: string | undefined;

/**
 * Returns the gids of the recent chats in order. Uses the shown list if there is one, to avoid
 * sorting.
 */
export const getRecentGids = (): readonly string[] => toGids(shown ?? readNames());

/** Returns the recent chats in order. The reference stays the same until the order changes. */
export default function useRecentChats(): readonly string[] {
  const [names, setNames] = useState(readNames);
  useEffect(() => {
    const update = () => {
      shown = readNames();
      setNames(shown);
    };
    update();
    const id = chatsStore.subscribeAny(update);
    return () => {
      shown = undefined;
      chatsStore.unsubscribe(id);
    };
  }, []);
  return useMemo(() => toGids(names), [names]);
}
