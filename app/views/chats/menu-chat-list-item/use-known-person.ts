import { useEffect, useReducer, useState } from "react";
import { events } from "@/core/events";
import type { Chat } from "@/core/im/chat";
import { membersStore } from "@/core/members/members-store";
import { onSwapUser } from "@/core/profile";

/**
 * Whether a chat can be shown with its name and face. Once it could, it can for good, until another
 * user logs in.
 *
 * @param waits false for rows that are shown in any case
 */
export default function useKnownPerson(chat: Chat | null | undefined, waits: boolean): boolean {
  const [isHiding, setIsHiding] = useState(waits);
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const other = isHiding && chat?.isOne2One ? chat.theOtherMemberID : 0;
  const isKnown = !other || (Boolean(chat?.name) && membersStore.hasCacheItem(other));
  if (isHiding && chat && isKnown) setIsHiding(false);
  useEffect(() => {
    if (!other) return undefined;
    const id = membersStore.subscribe(other, draw);
    // Looks for them where they are missing.
    if (membersStore.getMember(other)) draw();
    return () => {
      membersStore.unsubscribe(id);
    };
  }, [other]);
  useEffect(() => {
    if (!waits) return undefined;
    const id = onSwapUser(() => setIsHiding(true));
    return () => events.off(id);
  }, [waits]);
  return !isHiding || isKnown;
}
