/**
 * Saves which chat is being drawn. If the page hangs, the next one lays out each of the chat's texts
 * alone before it is shown, and saves which. If one hangs again, only its letters are shown from then on.
 * Otherwise one text that the browser can't handle would block its chat for good.
 */
import { asStop, type Stop } from "@/core/events";
import { onActiveChat } from "@/core/im/chat-active-state";
import type { ChatMessage } from "@/core/im/chat-message";
import { getCurrentUserID } from "@/core/profile";
import { cutText } from "@/utils/cut-text";
import { escapeAttribute } from "@/utils/html-helper";
import { QuietTimer } from "@/utils/quiet-timer";
import { sanitizeHTML } from "@/utils/sanitize-html";
import { removeStoreItem, setStoreItem } from "@/utils/store";

/** A page that still responds after this time in milliseconds has drawn everything. */
const DRAWN_AFTER = { pause: 1000, longestWait: 5000 };

const keyOf = (record: string): string => `DRAWING::${getCurrentUserID()}::${record}`;

/** Includes the keys of the chats and texts that earlier pages haven't finished drawing. */
let unfinished: ReadonlySet<string> = new Set();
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

function beginChat(cgid: string): void {
  const key = keyOf(cgid);
  if (drawing.has(key)) return;
  drawing.add(key);
  timer.restart();
  save(key);
}

function layOutUnseen(html: string): void {
  const place = document.createElement("div");
  place.className = "app-message-content markdown-content";
  place.style.cssText = "position: fixed; visibility: hidden";
  place.innerHTML = sanitizeHTML(html);
  document.body.append(place);
  place.getBoundingClientRect();
  place.remove();
}

/** Returns the HTML of a message's text, or only its letters if the text has hung the page. */
export function renderSafely(message: ChatMessage, render: () => string): string {
  const { cgid, content = "", unionId } = message;
  const key = keyOf(unionId);
  if (unfinished.has(key)) {
    return cutText(content)
      .map(({ text }) => `<span class="app-message-lines">${escapeAttribute(text)}</span>`)
      .join("");
  }
  beginChat(cgid);
  if (!unfinished.has(keyOf(cgid))) return render();
  save(key);
  const html = render();
  layOutUnseen(html);
  removeStoreItem(key);
  return html;
}

export function startDrawnMessages(): Stop {
  unfinished = new Set(Object.keys(localStorage));
  addEventListener("pagehide", finishDrawing);
  return asStop(onActiveChat(beginChat), () => removeEventListener("pagehide", finishDrawing));
}
