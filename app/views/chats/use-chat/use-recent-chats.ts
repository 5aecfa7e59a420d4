import { useEffect, useState } from "react";
import { chatsStore } from "@/core/im/chats-store";

const isSame = (first: readonly string[], second: readonly string[]): boolean =>
  first.length === second.length && first.every((gid, place) => gid === second[place]);

/** The current list of recent chats. Undefined while no component shows it. */
let shown: readonly string[] | undefined;

/**
 * Returns the gids of the recent chats in order. Uses the shown list if there is one, to avoid
 * sorting.
 */
export const getRecentGids = (): readonly string[] => shown ?? chatsStore.listRecentGids();

/** Returns the recent chats in order. The reference stays the same until the order changes. */
export default function useRecentChats(): readonly string[] {
  const [gids, setGids] = useState(getRecentGids);
  useEffect(() => {
    let latest = gids;
    const show = (next: readonly string[]): void => {
      if (!isSame(latest, next)) latest = next;
      shown = latest;
      setGids(latest);
    };
    show(chatsStore.listRecentGids());
    const id = chatsStore.subscribeAny((changed) =>
      show(chatsStore.updateRecentGids(latest, changed)),
    );
    return () => {
      shown = undefined;
      chatsStore.unsubscribe(id);
    };
  }, []);
  return gids;
}
