import { useEffect, useReducer, useState } from "react";
import { events } from "@/core/events";
import type { Chat } from "@/core/im/chat";
import { membersStore } from "@/core/members/members-store";
import { onSwapUser } from "@/core/profile";

/**
 * Returns whether the name and avatar of a chat are known. Once they are, the result stays true
 * until another user logs in.
 *
 * @param waits false for rows that are always shown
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
    // Requests the member if it isn't cached.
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
