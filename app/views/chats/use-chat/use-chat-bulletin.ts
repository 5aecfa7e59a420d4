import { useEffect, useState } from "react";
import type { Bulletin } from "@/core/im/chat-message";
import { chatsStore } from "@/core/im/chats-store";
import { getCurrentUser } from "@/core/profile";

/** Delay in milliseconds after the end, so that the announcement has expired by all clocks. */
const GRACE = 2000;
/** Maximum delay of `setTimeout`. Longer ones expire immediately. */
const LONGEST_DELAY = 2 ** 31 - 1;

const serverNow = (): number => getCurrentUser()?.serverNowTime ?? Date.now();

const read = (gid: string): Bulletin | null =>
  chatsStore.peekCacheItem(gid)?.lastBulletinInfo ?? null;

export default function useChatBulletin(gid: string): Bulletin | null {
  const [held, setHeld] = useState(() => ({ gid, bulletin: read(gid) }));
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const check = (): void => {
      clearTimeout(timer);
      const bulletin = read(gid);
      setHeld((last) => {
        const isSame =
          last.gid === gid &&
          last.bulletin?.id === bulletin?.id &&
          last.bulletin?.expiration === bulletin?.expiration;
        return isSame ? last : { gid, bulletin };
      });
      if (!bulletin) return;
      const rest = Math.max(0, bulletin.expiration - serverNow()) + GRACE;
      timer = setTimeout(check, Math.min(rest, LONGEST_DELAY));
    };
    check();
    const id = chatsStore.subscribe(gid, check);
    return () => {
      clearTimeout(timer);
      chatsStore.unsubscribe(id);
    };
  }, [gid]);
  return held.gid === gid ? held.bulletin : read(gid);
}
