/**
 * Saves which chat is being drawn. If the page hangs, the next one draws each of the chat's messages
 * alone and saves which. If one hangs again, only its letters are shown from then on. Otherwise one text
 * that the browser can't handle would block its chat for good.
 */
import { asStop, type Stop } from "@/core/events";
import { onActiveChat } from "@/core/im/chat-active-state";
import type { ChatMessage } from "@/core/im/chat-message";
import { getCurrentUserID } from "@/core/profile";
import { QuietTimer } from "@/utils/quiet-timer";
import { getStoreItem, removeStoreItem, setStoreItem } from "@/utils/store";

/**
 * A page that still responds after this time in milliseconds has drawn everything. Short, because a page
 * that is ended from outside before that seems to have hung.
 */
const DRAWN_AFTER = { pause: 100, longestWait: 5000 };

const keyOf = (...record: (string | number)[]): string =>
  ["DRAWING", getCurrentUserID(), ...record].join("::");

/** Includes the keys of the chats and messages that earlier pages haven't finished drawing. */
let left: ReadonlySet<string> = new Set();
/** Keys of the chats that are being drawn. */
const drawing = new Set<string>();

function finishDrawing(): void {
  // Browsers don't lay out minimised windows by themselves.
  document.body.getBoundingClientRect();
  for (const key of drawing) removeStoreItem(key);
  drawing.clear();
}

const timer = new QuietTimer(finishDrawing, DRAWN_AFTER);

function save(key: string): void {
  try {
    setStoreItem(key, 1);
  } catch (error) {
    console.warn("The storage is full.", error);
  }
}

/** Must be called before a chat's messages are drawn. Returns whether each must be drawn alone. */
export function beginDrawing(cgid: string): boolean {
  const key = keyOf(cgid);
  if (!drawing.has(key)) {
    drawing.add(key);
    timer.restart();
    save(key);
  }
  return left.has(key);
}

/** Returns whether only the letters of a message may be shown. */
export const hasHung = ({ cgid, id, retracted }: ChatMessage): boolean =>
  !retracted && left.has(keyOf(cgid, id));

/** Calls a function that draws a message or reads its text, and saves that if it must be done alone. */
export function drawAlone<Result>({ cgid, id }: ChatMessage, draw: () => Result): Result {
  const key = keyOf(cgid, id);
  // Its text is also read while it is drawn.
  if (!beginDrawing(cgid) || getStoreItem(key)) return draw();
  save(key);
  try {
    return draw();
  } finally {
    removeStoreItem(key);
  }
}

export function startDrawnMessages(): Stop {
  left = new Set(Object.keys(localStorage));
  addEventListener("pagehide", finishDrawing);
  return asStop(onActiveChat(beginDrawing), () => removeEventListener("pagehide", finishDrawing));
}
