import { type RefObject, useEffect } from "react";
import config from "@/config";
import { events } from "@/core/events";
import { onActiveChat } from "@/core/im/chat-active-state";
import { SEARCH_INPUT } from "@/views/chats/menu-search-list";

/**
 * Returns whether the send box may take the focus. It doesn't while the user is searching, because
 * the first chat opens automatically after the login.
 */
export const takesFocus = (): boolean =>
  config.ui["chat.sendbox.focusOnActiveChat"] && document.activeElement?.id !== SEARCH_INPUT;

/** Focuses the editor when its chat is opened. */
export default function useSendboxFocus(
  gid: string,
  box: RefObject<HTMLElement | null>,
  editor: RefObject<{ focus(): unknown } | null>,
): void {
  useEffect(() => {
    const focus = (): void => {
      if (takesFocus()) editor.current?.focus();
    };
    const id = onActiveChat((active) => {
      if (active === gid) focus();
    });
    // Focus the editor when the box becomes visible. A chat becomes active earlier, while its view
    // can't take the focus yet.
    let height = box.current?.offsetHeight ?? 0;
    const observer = new ResizeObserver(([entry]) => {
      const isShown = height === 0;
      height = entry?.contentRect.height ?? 0;
      if (isShown && height > 0) focus();
    });
    if (box.current) observer.observe(box.current);
    return () => {
      events.off(id);
      observer.disconnect();
    };
  }, [gid, box, editor]);
}
