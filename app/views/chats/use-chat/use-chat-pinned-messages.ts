import { useEffect, useState } from "react";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { isDiffList } from "@/utils/list-helper";

const NONE: readonly number[] = [];

const readPins = (gid: string): readonly number[] =>
  chatsStore.peekCacheItem(gid)?.pinnedMessages ?? NONE;

const isHere = (id: number): boolean => chatMessagesStore.hasCacheItem(id);

/** Recalled messages stay pinned on the server, but aren't shown. */
const isShown = (id: number): boolean => chatMessagesStore.peekCacheItem(id)?.retracted === false;

/** Returns the pinned messages if all of them are loaded. */
function readShown(gid: string): readonly number[] {
  const pins = readPins(gid);
  return pins.every(isHere) ? pins.filter(isShown) : NONE;
}

/** Returns the pinned messages of a chat when all of them are loaded. */
export default function useChatPinnedMessages(gid: string): readonly number[] {
  const [held, setHeld] = useState(() => ({ gid, pins: readShown(gid) }));
  useEffect(() => {
    let latest = NONE;
    let isMounted = true;
    const show = (): void => {
      // Leave out messages that couldn't be loaded.
      const pins = latest.filter(isShown);
      setHeld((last) => (last.gid === gid && !isDiffList(last.pins, pins) ? last : { gid, pins }));
    };
    const check = (): void => {
      const pins = readPins(gid);
      latest = pins;
      if (pins.every(isHere)) {
        show();
        return;
      }
      // If this fails while offline, the next notification triggers another attempt.
      chatMessagesStore
        .asyncGetMessages(gid, pins)
        .then(() => {
          if (isMounted && pins === latest) show();
        })
        .catch((error: unknown) => console.warn("Pinned messages can't be loaded.", error));
    };
    check();
    const chat = chatsStore.subscribe(gid, check);
    const messages = chatMessagesStore.subscribeAny((changed) => {
      if (changed.some(({ id }) => latest.includes(id))) show();
    });
    return () => {
      isMounted = false;
      chatsStore.unsubscribe(chat);
      chatMessagesStore.unsubscribe(messages);
    };
  }, [gid]);
  return held.gid === gid ? held.pins : readShown(gid);
}
