/**
 * Remembers which chat is being drawn. Should that ever stop the page for good, the chat doesn't open by
 * itself after the next start, where it would only stop the page again.
 */
import { asStop, type Stop } from "@/core/events";
import { isOpenedActiveChat, onActiveChat } from "@/core/im/chat-active-state";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { setRoutePath } from "@/core/ui/router";
import { getStoreItem, removeStoreItem, setStoreItem } from "@/utils/store";

const KEY = "CHATS_BEING_DRAWN";
/** By then a page that still runs has drawn the chat. */
const DRAWN_AFTER = 1000;

/** Chats whose drawing an earlier page didn't survive. */
const fatal = new Set<string>();
const drawing = new Map<string, ReturnType<typeof setTimeout>>();

function save(): void {
  const gids = [...fatal, ...drawing.keys()];
  try {
    if (gids.length === 0) removeStoreItem(KEY);
    else setStoreItem(KEY, gids);
  } catch (error) {
    console.warn("The chat that is being drawn can't be remembered.", error);
  }
}

/** The page still runs, but the browser may be busy with the picture. */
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

/** Whether drawing the chat stopped the page the last time. */
export const isFatal = (gid: string): boolean => fatal.has(gid);

function readFatal(): void {
  const gids = getStoreItem(KEY);
  if (!Array.isArray(gids)) return;
  for (const gid of gids) fatal.add(String(gid));
  // A page that is loaded again keeps its route.
  if (gids.some((gid) => isOpenedActiveChat(String(gid)))) setRoutePath("chats");
}

function finishAll(): void {
  for (const gid of [...drawing.keys()]) finishDrawing(gid);
}

/** Start it before the route is followed. */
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
