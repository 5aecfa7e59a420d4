import { useEffect, useMemo, useState } from "react";
import { chatsStore } from "@/core/im/chats-store";

/** Sorts all chats: once per notice, never while drawing. */
const readNames = (): string =>
  chatsStore
    .getRecentChats({ maxRecentTime: 0 })
    .map(({ gid }) => gid)
    .join(",");

const toGids = (names: string): readonly string[] => names.split(",").filter(Boolean);

/** What the list of recent chats shows; absent while nobody has it in view. */
let shown: string | undefined;

/** The gids of the recent chats in their order. Long lists are only sorted when none is shown. */
export const getRecentGids = (): readonly string[] => toGids(shown ?? readNames());

/** The recent chats in their order; the same list until that changes. */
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
