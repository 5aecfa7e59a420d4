/** Keyboard navigation for message lists. */
import type { FocusEvent, MouseEvent, KeyboardEvent as ReactKeyboardEvent, RefObject } from "react";
import { isComposing, isInputMethodInUse, isKeyboardInUse } from "@/components/keys";
import type { ScrollListHandle } from "@/components/scroll-list";
import { isScrollKey, positionAfterKey } from "@/components/scroll-list/scroll-info";
import { scrollIntoView } from "@/utils/html-helper";
import { boundsOf } from "@/utils/page-zoom";
import { ROWS, walkRows } from "./message-rows";

const BUBBLE = ".app-message-body > .app-message-bubble";
/** Only matches direct descendants, because untrusted content could imitate a message. */
const MESSAGES = `${ROWS}.app-message-item > ${BUBBLE}`;
/** The picture of a message that consists of one. Its menu offers to view and save it. */
const PICTURE = ":scope > .app-message-content-media img, :scope > .app-message-content-image";
const OWN_KEYS = "input, textarea, select, video, audio";
/** What can have the focus after a click on text. */
const CLICKED = "body, .scroll-list, .scroll-list-classic-container, a[href]";
const EMPTY_SEND_BOX = ".app-chat-sendbox-editor.show-placeholder";

/** Makes a message the only tab stop of the list. */
function makeTabStop(flow: Element, bubble: HTMLElement): void {
  for (const last of flow.querySelectorAll(`${MESSAGES}[tabindex]`)) {
    if (last !== bubble) last.removeAttribute("tabindex");
  }
  if (bubble.tabIndex === 0) return;
  bubble.tabIndex = 0;
  // A click focuses the list, so that its keys scroll.
  bubble.addEventListener("pointerdown", () => bubble.removeAttribute("tabindex"), { once: true });
}

/** Returns the last focused message if it is in view, otherwise the newest visible one. */
function findTabStop(flow: Element, list: Element): HTMLElement | null {
  const { top, bottom } = boundsOf(list);
  const visited = flow.querySelector<HTMLElement>(`${MESSAGES}[tabindex]`);
  const place = visited && boundsOf(visited);
  if (place && place.top < bottom && place.bottom > top) return visited;
  const rows = walkRows(flow, bottom);
  let row = rows.currentNode === flow ? rows.lastChild() : rows.currentNode;
  for (; row instanceof Element; row = rows.previousSibling()) {
    const bubble = row.querySelector<HTMLElement>(`:scope > ${BUBBLE}`);
    if (bubble && boundsOf(bubble).top < bottom) return bubble;
  }
  return null;
}

/**
 * Moves the focus from the list to a message with Tab, and back with Shift+Tab. Returns a function
 * that removes the listener.
 */
export function leadTabToMessages(flow: Element, list: HTMLElement): () => void {
  const lead = (event: KeyboardEvent): void => {
    const { key, shiftKey, target } = event;
    if (key !== "Tab" || event.defaultPrevented || list.clientHeight === 0) return;
    const stop = findTabStop(flow, list);
    if (!stop) return;
    makeTabStop(flow, stop);
    const [from, to] = shiftKey ? [stop, list] : [list, stop];
    if (target !== from) return;
    event.preventDefault();
    to.focus({ preventScroll: true });
  };
  window.addEventListener("keydown", lead);
  return () => window.removeEventListener("keydown", lead);
}

/**
 * Handles keys in messages. Arrow keys move to the next message. Enter opens the menu of the
 * focused one. While messages are being selected, Enter and Space toggle it.
 */
export function moveBetweenMessages(event: ReactKeyboardEvent<HTMLElement>): void {
  const { target, currentTarget, key } = event;
  if (event.defaultPrevented || event.altKey || isComposing(event)) return;
  if (!(target instanceof Element) || target.matches(OWN_KEYS)) return;
  if ((key === "Enter" || key === " ") && target.matches(".app-message-bubble[role=checkbox]")) {
    event.preventDefault();
    if (target instanceof HTMLElement && !event.repeat) target.click();
    return;
  }
  if (key === "Enter" && target.matches(".app-message-bubble")) {
    event.preventDefault();
    const picture = target.querySelector(PICTURE) ?? target;
    picture.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true }));
    return;
  }
  if (key !== "ArrowUp" && key !== "ArrowDown") return;
  const messages = [...currentTarget.querySelectorAll<HTMLElement>(MESSAGES)];
  const current = messages.findIndex((bubble) =>
    bubble.closest(".app-message-item")?.contains(target),
  );
  if (current < 0) return;
  event.preventDefault();
  // The focus may be on the sender's name, which is above the first message.
  const isAbove = !messages[current]?.contains(target);
  const next = messages[key === "ArrowUp" ? current - 1 : isAbove ? current : current + 1];
  if (!next) {
    const isUp = key === "ArrowUp";
    const block = isUp ? "start" : "end";
    scrollIntoView(currentTarget, { behavior: "smooth", block, ifNeed: false });
    // Loads older messages, also if the list is at its end already.
    const edge = isUp ? currentTarget.firstElementChild : currentTarget.lastElementChild;
    edge?.querySelector<HTMLElement>(".app-message-list-load > [role=button]")?.click();
    return;
  }
  makeTabStop(currentTarget, next);
  next.focus();
  // The list itself doesn't scroll to elements that are higher than the view.
  scrollIntoView(next, { behavior: "smooth", block: "nearest" });
}

/**
 * Moves the focus to the send box when a key writes or pastes text while the messages or nothing has
 * the focus, as after a click on text. Space scrolls the list unless a message has been begun. Returns
 * a function that removes the listener.
 */
export function leadTextToSendBox(list: HTMLElement, focusSendBox: () => void): () => void {
  const lead = ({ target, key, altKey, ctrlKey, metaKey }: KeyboardEvent): void => {
    const isText = ctrlKey || metaKey ? key.toLowerCase() === "v" : key.length === 1;
    if (!isText || altKey || !(target instanceof Element) || list.clientHeight === 0) return;
    if (target.matches(OWN_KEYS) || !(target === document.body || list.contains(target))) return;
    const isBegun = !list.closest(".app-chat")?.querySelector(EMPTY_SEND_BOX);
    if (key !== " " || (isBegun && target.matches(CLICKED))) focusSendBox();
  };
  // Captures the key, because the list would scroll.
  window.addEventListener("keydown", lead, true);
  return () => window.removeEventListener("keydown", lead, true);
}

/**
 * Returns whether the send box takes the focus after a click in the messages, or when a menu or
 * picture closes that was opened there. An input method doesn't receive the key that moves the focus
 * there, so a Chinese word would lose its first letter.
 */
export function leadsToSendBox(event: MouseEvent<HTMLElement> | FocusEvent<HTMLElement>): boolean {
  const { type, currentTarget, nativeEvent, relatedTarget } = event;
  const isTouch = "pointerType" in nativeEvent && nativeEvent.pointerType === "touch";
  // A pressed button may begin a selection. Its click follows.
  const isEarly = type === "focus" && currentTarget.matches(":active");
  const isFromLayer = relatedTarget instanceof Element && relatedTarget.matches(".display");
  const isClicked =
    (isFromLayer || !isKeyboardInUse()) && document.activeElement?.matches(CLICKED) === true;
  // Selected text can still be copied.
  const isPlain = getSelection()?.isCollapsed !== false;
  // While messages are being selected, writing would end that.
  const isSelecting = currentTarget.querySelector(".app-message-bubble[role=checkbox]") !== null;
  return isInputMethodInUse() && !isTouch && !isEarly && isClicked && isPlain && !isSelecting;
}

/**
 * Lets keys such as Page Up scroll the messages while the send box is empty. Returns a function that
 * removes the listener.
 */
export function leadScrollKeysToMessages(
  list: HTMLElement,
  scroller: RefObject<ScrollListHandle | null>,
): () => void {
  const lead = (event: KeyboardEvent): void => {
    const { code, target, altKey, ctrlKey, metaKey } = event;
    if (code === "Space" || !isScrollKey(code) || list.clientHeight === 0) return;
    if (altKey || ctrlKey || metaKey || isComposing(event)) return;
    if (!(target instanceof Element) || !target.matches(EMPTY_SEND_BOX)) return;
    const { current } = scroller;
    current?.scrollTo(positionAfterKey(code, current.scrollInfo));
  };
  window.addEventListener("keydown", lead);
  return () => window.removeEventListener("keydown", lead);
}
