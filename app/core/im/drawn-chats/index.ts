/**
 * Saves which chats are being rendered. If the page crashes or hangs during that, the chat isn't
 * opened automatically after the next start.
 */
import { asStop, type Stop } from "@/core/events";
import { isOpenedActiveChat, onActiveChat } from "@/core/im/chat-active-state";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { setRoutePath } from "@/core/ui/router";
import { getStoreItem, removeStoreItem, setStoreItem } from "@/utils/store";

const KEY = "CHATS_BEING_DRAWN";
/** Time in milliseconds after which a responsive page has rendered the chat. */
const DRAWN_AFTER = 1000;

/** Chats during whose rendering an earlier page has crashed or hung. */
const fatal = new Set<string>();
const drawing = new Map<string, ReturnType<typeof setTimeout>>();

function save(): void {
  const gids = [...fatal, ...drawing.keys()];
  try {
    if (gids.length === 0) removeStoreItem(KEY);
    else setStoreItem(KEY, gids);
  } catch (error) {
    console.warn("The chat that is being rendered could not be saved.", error);
  }
}

/** Waits for the next frame, because the browser can still be busy drawing while scripts run. */
const whenShown = (callback: () => void): unknown =>
  document.visibilityState === "visible" ? requestAnimationFrame(callback) : callback();

function finishDrawing(gid: string): void {
  clearTimeout(drawing.get(gid));
  drawing.delete(gid);
  fatal.delete(gid);
  save();
}

function beginDrawing(gid: string): void {
  const isNew = !drawing.has(gid);
  clearTimeout(drawing.get(gid));
  const timer = setTimeout(() => whenShown(() => finishDrawing(gid)), DRAWN_AFTER);
  drawing.set(gid, timer);
  if (isNew) save();
}

/** Returns whether an earlier page has crashed or hung while rendering the chat. */
export const isFatal = (gid: string): boolean => fatal.has(gid);

function readFatal(): void {
  const gids = getStoreItem(KEY);
  if (!Array.isArray(gids)) return;
  for (const gid of gids) fatal.add(String(gid));
  // A reloaded page still has its previous route.
  if (gids.some((gid) => isOpenedActiveChat(String(gid)))) setRoutePath("chats");
}

function finishAll(): void {
  for (const gid of [...drawing.keys()]) finishDrawing(gid);
}

/** Must be called before the route is evaluated. */
export function startDrawnChats(): Stop {
  readFatal();
  const lists = chatMessagesListStore.subscribeAny((items) => {
    for (const { cgid } of items) if (isOpenedActiveChat(cgid)) beginDrawing(cgid);
  });
  addEventListener("pagehide", finishAll);
  return asStop(
    onActiveChat(beginDrawing),
    () => chatMessagesListStore.unsubscribe(lists),
    () => removeEventListener("pagehide", finishAll),
    finishAll,
  );
}
