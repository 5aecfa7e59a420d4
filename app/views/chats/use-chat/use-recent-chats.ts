import { useEffect, useMemo, useState } from "react";
import { chatsStore } from "@/core/im/chats-store";

/** Sorts all chats: once per notice, never while drawing. */
const readNames = (): string =>
  chatsStore
    .getRecentChats({ maxRecentTime: 0 })
    .map(({ gid }) => gid)
    .join(",");

/** The recent chats in their order; the same list until that changes. */
export default function useRecentChats(): readonly string[] {
  const [names, setNames] = useState(readNames);
  useEffect(() => {
    const update = () => setNames(readNames());
    update();
    const id = chatsStore.subscribeAny(update);
    return () => {
      chatsStore.unsubscribe(id);
    };
  }, []);
  return useMemo(() => names.split(",").filter(Boolean), [names]);
}
