/*
 * Listens to drag events on the whole document, shows an overlay while files are over the window
 * and passes a drop on it to the open chat. `useWindowDrag` cancels the browser's own handling and
 * forwards the events, while `show` and `hide` keep a ref, the rendered state and two body classes
 * in step. A `dragleave` only schedules hiding, and the next `dragover` calls it off. `take` then
 * decides between sending the files and explaining why they can't be sent.
 */
import { type DragEvent, useEffect, useEffectEvent, useRef, useState } from "react";
import EmojiIcon from "@/components/emoji-icon";
import { useTimer } from "@/components/hooks/use-timer";
import { showToast } from "@/components/messager";
import replaceable from "@/components/replaceable";
import { getActiveChatGid } from "@/core/im/chat-active-state";
import { chatsStore } from "@/core/im/chats-store";
import { sendFilesToChat } from "@/core/im/im-ui/send-files-to-chat";
import { getCurrentUser } from "@/core/profile";
import { classes } from "@/utils/html-helper";
import { describeLock, isLockedFor } from "@/views/chats/chat-view/locked-chat";
import useLang from "@/views/common/use-lang";
import { readDropped } from "./dropped-files";

export interface ChatsDndContainerProps {
  className?: string;
}

/**
 * Time in milliseconds to wait after a `dragleave` event, because it is also triggered between two
 * elements.
 */
const LEAVE_DELAY = 300;
/**
 * Showing adds `OVER` at once and `OVER_IN` 10 ms later. Hiding reverses this: `OVER_IN` goes
 * first, and `OVER` and the overlay follow after 350 ms.
 */
const FADE_DELAY = 10;
const FADE_TIME = 350;

const OVER = "drag-n-drop-over";
const OVER_IN = "drag-n-drop-over-in";

interface DragHandlers {
  over: (event: globalThis.DragEvent) => void;
  leave: () => void;
  drop: (event: globalThis.DragEvent) => void;
}

/** The browser would open these. Text can only be dropped into text fields. */
const OPENED_TYPES = ["Files", "text/uri-list"];

/** Handles all drag events of the window and prevents the browser from opening what is dropped. */
function useWindowDrag({ over, leave, drop }: DragHandlers): void {
  // Sees the handlers of the latest render, so the listeners below can be added once and still use
  // the current language and state.
  const handle = useEffectEvent((event: globalThis.DragEvent) => {
    if (OPENED_TYPES.some((type) => event.dataTransfer?.types.includes(type))) {
      // Cancelling `dragover` also marks the place as a drop target; without it, the browser
      // wouldn't fire `drop` there.
      event.preventDefault();
    }
    if (event.type === "dragover") over(event);
    else if (event.type === "drop") drop(event);
    else leave();
  });
  useEffect(() => {
    const listeners = new AbortController();
    for (const type of ["dragover", "dragleave", "drop"] as const) {
      document.addEventListener(type, (event) => handle(event), { signal: listeners.signal });
    }
    return () => {
      listeners.abort();
      // An unmount in the middle of a drag would otherwise leave the classes on the body, which
      // outlives this component.
      document.body.classList.remove(OVER, OVER_IN);
    };
  }, []);
}

const setHover = (isHovered: boolean) => (event: DragEvent<HTMLElement>) => {
  if (event.target instanceof Element) event.target.classList.toggle("hover", isHovered);
};

/** Shows an overlay while files are dragged over the window, and sends them to the open chat. */
function ChatsDndContainer({ className }: ChatsDndContainerProps) {
  const [lang] = useLang();
  const [isShown, setIsShown] = useState(false);
  const overlay = useRef<HTMLDivElement>(null);
  // A ref, because `dragover` fires repeatedly and the change must be visible to the next event
  // without waiting for a render. It turns false when hiding starts, while `isShown` stays true
  // until the fade is over.
  const isOver = useRef(false);
  const leaving = useTimer();
  const fading = useTimer();

  const show = (): void => {
    if (isOver.current) return;
    isOver.current = true;
    setIsShown(true);
    document.body.classList.add(OVER);
    fading.start(() => document.body.classList.add(OVER_IN), FADE_DELAY);
  };
  const hide = (): void => {
    if (!isOver.current) return;
    isOver.current = false;
    document.body.classList.remove(OVER_IN);
    fading.start(() => {
      document.body.classList.remove(OVER);
      setIsShown(false);
    }, FADE_TIME);
  };
  // Reads the data synchronously, since the browser empties a `DataTransfer` once the drop event
  // is over.
  const take = (data: DataTransfer): void => {
    const dropped = readDropped(data);
    const chat = chatsStore.peekCacheItem(getActiveChatGid() ?? "");
    const user = getCurrentUser();
    // Checked before the kind of drop, so a folder dropped on a locked chat reports the lock. If
    // the chat or the user is unknown, this check is skipped.
    if (dropped.kind !== "nothing" && chat && user && isLockedFor(chat, user)) {
      showToast(describeLock(chat, user, lang), { type: "warning" });
    } else if (dropped.kind === "files") {
      sendFilesToChat(dropped.files).catch((error: unknown) => {
        console.error("Dropped files can't be sent.", error);
        showToast(lang.error(error), { type: "danger" });
      });
    } else if (dropped.kind === "folder") {
      showToast(lang.error("UPLOAD_FOLDER_NOT_SUPPORTED"), { type: "warning" });
    }
  };
  useWindowDrag({
    over({ dataTransfer }) {
      leaving.stop();
      // Links are kept from opening as well, but they don't bring up the overlay.
      if (dataTransfer?.types.includes("Files")) show();
    },
    leave: () => leaving.start(hide, LEAVE_DELAY),
    drop({ target, dataTransfer }) {
      leaving.stop();
      console.collapse("DRAG FILE", "greenBg", dataTransfer?.files[0]?.path ?? "", "greenPale");
      console.groupEnd();
      hide();
      // A drop isn't followed by `dragleave`, so the highlight has to be removed here.
      overlay.current?.classList.remove("hover");
      // The overlay is still mounted after `hide`, because its removal waits for the fade. Drops
      // elsewhere in the window only end the drag.
      if (dataTransfer && target === overlay.current) take(dataTransfer);
    },
  });
  if (!isShown) return null;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: files are chosen by keyboard in the send box
    <div
      ref={overlay}
      className={classes("app-chats-dnd-container drag-n-drop-message center-content", className)}
      onDragEnter={setHover(true)}
      onDragLeave={setHover(false)}
    >
      <div className="app-chats-dnd-message">
        <EmojiIcon name=":hatching_chick:" className="dnd-over" />
        <EmojiIcon name=":hatched_chick:" className="dnd-hover" />
        <h1>{lang.string("chats.dragNDropFileMessage")}</h1>
      </div>
    </div>
  );
}

export default replaceable("views/chats/ChatsDndContainer", ChatsDndContainer);
