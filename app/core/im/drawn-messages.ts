/**
 * Saves which chat is being drawn. If the page hangs, the next one also saves which of the chat's
 * messages it draws, and after another hang, only the letters of these are shown. Otherwise one text
 * that the browser can't handle would block its chat for good.
 */
import { asStop, type Stop } from "@/core/events";
import { onActiveChat } from "@/core/im/chat-active-state";
import type { ChatMessage } from "@/core/im/chat-message";
import { getCurrentUserID } from "@/core/profile";
import { QuietTimer } from "@/utils/quiet-timer";
import { getStoreItem, removeStoreItem, setStoreItem } from "@/utils/store";

/** A page that still responds after this time in milliseconds has drawn everything. */
const DRAWN_AFTER = { pause: 1000, longestWait: 5000 };

const keyOf = (record: string | number): string => `DRAWING::${getCurrentUserID()}::${record}`;

/** Keys of the chats and messages that are being drawn. */
const drawing = new Set<string>();
/** How often earlier pages have hung in a row while they drew a chat. */
const hangs = new Map<string, number>();

function finishDrawing(): void {
  // Browsers don't lay out minimised windows by themselves.
  document.body.getBoundingClientRect();
  for (const key of drawing) removeStoreItem(key);
  drawing.clear();
}

const timer = new QuietTimer(finishDrawing, DRAWN_AFTER);

function save(key: string, count: number): void {
  if (drawing.has(key)) return;
  drawing.add(key);
  timer.restart();
  try {
    setStoreItem(key, count);
  } catch (error) {
    console.warn("The storage is full.", error);
  }
}

function beginChat(cgid: string): number {
  const key = keyOf(cgid);
  const before = hangs.get(key) ?? Number(getStoreItem(key, 0));
  hangs.set(key, before);
  save(key, before + 1);
  return before;
}

/** Must be called before a message is drawn. Returns false if only its letters may be shown. */
export function beginDrawing({ id, cgid, isTextContent, isCodeContent }: ChatMessage): boolean {
  const key = keyOf(id);
  if (!drawing.has(key) && getStoreItem(key)) return false;
  // Pictures and files are less likely to be the cause than the texts beside them.
  if (beginChat(cgid) >= (isTextContent || isCodeContent ? 1 : 2)) save(key, 1);
  return true;
}

export function startDrawnMessages(): Stop {
  addEventListener("pagehide", finishDrawing);
  return asStop(onActiveChat(beginChat), () => removeEventListener("pagehide", finishDrawing));
}
