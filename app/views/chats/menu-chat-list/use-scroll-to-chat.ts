import { useEffect, useState } from "react";
import { isKeyboardInUse } from "@/components/keys";
import config from "@/config";
import { isOpenedActiveChat } from "@/core/im/chat-active-state";
import { chatsStore } from "@/core/im/chats-store";
import { parseRoutePath } from "@/core/ui/router";
import { scrollIntoView } from "@/utils/html-helper";

export const rowIdOf = (gid: string): string => `menuChatListItem-${gid}`;

const BLOCKS = ["end", "center", "start"] as const;

/** Returns the scroll options from the route's `autoScrollBehavior` parameter. */
function readScrollOptions(words: readonly string[]) {
  return {
    behavior: words.includes("smooth") ? "smooth" : "instant",
    block: BLOCKS.find((block) => words.includes(block)) ?? "nearest",
    ifNeed: !words.includes("always"),
  } as const;
}

function showRow(gid: string, options: Parameters<typeof scrollIntoView>[1]): void {
  if (isOpenedActiveChat(gid)) scrollIntoView(document.getElementById(rowIdOf(gid)), options);
}

/** Whether the user is moving through the rows with the arrow keys. */
const isOnRow = (): boolean =>
  isKeyboardInUse() && Boolean(document.activeElement?.closest(".app-chats-menu-list"));

/** Whether the user has scrolled the row out of view and still has the pointer on the list. */
function isScrolledAway(gid: string): boolean {
  const row = document.getElementById(rowIdOf(gid));
  const list = row?.closest(".app-menu-list:hover");
  if (!row || !list) return false;
  const { top, bottom } = row.getBoundingClientRect();
  const view = list.getBoundingClientRect();
  return bottom <= view.top || top >= view.bottom;
}

/**
 * Keeps the row of the open chat in view, also when it moves in the list, but not while the user looks
 * for another chat.
 */
export default function useScrollToChat(gid: string | null): void {
  const [changed, setChanged] = useState<{ readonly gid: string }>();
  useEffect(() => {
    if (!gid || !config.ui["chat.autoScrollToActiveChat"]) return undefined;
    const { autoScrollBehavior = "" } = parseRoutePath().params;
    showRow(gid, readScrollOptions(autoScrollBehavior.split(",")));
    const id = chatsStore.subscribe(gid, () => {
      if (!isScrolledAway(gid)) setChanged({ gid });
    });
    return () => {
      chatsStore.unsubscribe(id);
    };
  }, [gid]);
  useEffect(() => {
    // Scroll after rendering, when the row is at its new position.
    if (changed && !isOnRow()) showRow(changed.gid, { block: "center" });
  }, [changed]);
}
