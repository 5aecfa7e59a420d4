import { useEffect, useState } from "react";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { isDiffList } from "@/utils/list-helper";

const NONE: readonly number[] = [];

const readPins = (gid: string): readonly number[] =>
  chatsStore.peekCacheItem(gid)?.pinnedMessages ?? NONE;

/** Those that can be drawn at once. */
function readShown(gid: string): readonly number[] {
  const pins = readPins(gid);
  return pins.every((id) => chatMessagesStore.hasCacheItem(id)) ? pins : NONE;
}

/** The pinned messages of a chat, as soon as all of them are loaded. */
export default function useChatPinnedMessages(gid: string): readonly number[] {
  const [held, setHeld] = useState(() => ({ gid, pins: readShown(gid) }));
  useEffect(() => {
    let latest: readonly number[] = NONE;
    let isMounted = true;
    const take = (pins: readonly number[]): void => {
      if (!isMounted || pins !== latest) return;
      setHeld((last) => (last.gid === gid && !isDiffList(last.pins, pins) ? last : { gid, pins }));
    };
    const check = (): void => {
      const pins = readPins(gid);
      if (!isDiffList(pins, latest)) return;
      latest = pins;
      chatMessagesStore
        .asyncGetMessages(gid, pins)
        .then(() => take(pins))
        .catch((error: unknown) => console.warn("Pinned messages can't be loaded.", error));
    };
    check();
    const id = chatsStore.subscribe(gid, check);
    return () => {
      isMounted = false;
      chatsStore.unsubscribe(id);
    };
  }, [gid]);
  return held.gid === gid ? held.pins : readShown(gid);
}
