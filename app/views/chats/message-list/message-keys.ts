/** Keyboard navigation for message lists. */
import type { KeyboardEvent as ReactKeyboardEvent, RefObject } from "react";
import { displayHide } from "@/components/display";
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
const FIELDS = "input:not([type=range]), textarea, select";
const OWN_KEYS = `${FIELDS}, video, audio`;
/** Dialogs, menus and notices. Messages can't have an id, so they can't imitate them. */
const LAYERS = "#display-container .display";
/** What keeps the focus: text fields, and dialogs and menus, which return it when they close. */
const KEEPERS = `${FIELDS}, [contenteditable=true], ${LAYERS}:not(.messager)`;
/** What closes when text is typed. */
const MENUS = `${LAYERS}:is(.contextmenu, .popover)`;
/** Where the arrow keys are in the chat list. What is typed there isn't meant for the open chat. */
const OTHER_CHAT = ".app-menu-chat-item:not(.active)";
/** Messages can't have this attribute either. */
const SEND_BOX = ".app-chat-sendbox-editor[tabindex]";
const EMPTY_SEND_BOX = `${SEND_BOX}.show-placeholder`;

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
 * After a click, wherever it was, the send box has the focus. The messages have it instead if they
 * were clicked, if text is selected or if nothing can be written, until the next letter leads to the
 * box. An input method would miss that letter, so while one is in use, the box also has the focus after
 * a click on the messages, and once selected text is copied. Returns a function that removes the
 * listeners.
 */
export function leadTextToSendBox(list: HTMLElement, focusSendBox: () => void): () => void {
  const lead = (event: PointerEvent | KeyboardEvent | ClipboardEvent): void => {
    const { activeElement: focused } = document;
    if (!focused || !list.checkVisibility()) return;
    const menu = event instanceof KeyboardEvent ? focused.closest(MENUS) : null;
    if (focused.closest(menu ? FIELDS : KEEPERS)) return;
    const box = list.closest(".app-chat")?.querySelector(SEND_BOX);
    // The box is hidden while messages are being selected.
    const canWrite = box?.checkVisibility();
    if (event instanceof KeyboardEvent) {
      const { key, altKey, ctrlKey, metaKey } = event;
      const isText = ctrlKey || metaKey ? key.toLowerCase() === "v" : key.length === 1;
      // Space presses buttons, and scrolls the messages until one has been begun.
      const isOther =
        focused.matches(OTHER_CHAT) ||
        (key === " " && (!focused.contains(list) || box?.matches(EMPTY_SEND_BOX)));
      if (!canWrite || !isText || altKey || isOther) return;
      if (menu) displayHide(menu.id);
      focusSendBox();
    } else if (event instanceof ClipboardEvent) {
      if (canWrite && isInputMethodInUse()) focusSendBox();
    } else if (!isKeyboardInUse()) {
      // Space and the arrow keys control the film until a message has been begun.
      const isBegun = canWrite && !box?.matches(EMPTY_SEND_BOX);
      if (focused.matches("video") && !isBegun && !isInputMethodInUse()) return;
      const selection = getSelection();
      // A double click beside a text only selects the end of its line.
      const isCopying = selection?.toString().trim() && !box?.contains(selection.anchorNode);
      const isWaiting = !isInputMethodInUse() || event.pointerType === "touch";
      if (canWrite && !isCopying && !(isWaiting && focused === list)) focusSendBox();
      else {
        // If the click itself has moved the focus, the next key would draw a ring around the list.
        list.blur();
        list.focus({ preventScroll: true, focusVisible: false });
      }
    }
  };
  const stop = new AbortController();
  // Captured, because the list would scroll, and a menu returns the focus to where it was before.
  for (const type of ["click", "contextmenu", "keydown"] as const) {
    window.addEventListener(type, lead, { capture: true, signal: stop.signal });
  }
  // The browser copies after the event, and the selection ends when the focus moves.
  window.addEventListener("copy", (event) => setTimeout(lead, 0, event), { signal: stop.signal });
  return () => stop.abort();
}

/**
 * Lets keys such as Page Up scroll the messages while the send box is empty or nothing has the focus.
 * Returns a function that removes the listener.
 */
export function leadScrollKeysToMessages(
  list: HTMLElement,
  scroller: RefObject<ScrollListHandle | null>,
): () => void {
  const lead = (event: KeyboardEvent): void => {
    const { code, target, altKey, ctrlKey, metaKey } = event;
    if (code === "Space" || !isScrollKey(code) || list.clientHeight === 0) return;
    if (altKey || ctrlKey || metaKey || isComposing(event)) return;
    // Where nobody can write, nothing has the focus after a click in the chat list.
    if (!(target instanceof Element) || !target.matches(`body, ${EMPTY_SEND_BOX}`)) return;
    const { current } = scroller;
    current?.scrollTo(positionAfterKey(code, current.scrollInfo));
  };
  window.addEventListener("keydown", lead);
  return () => window.removeEventListener("keydown", lead);
}
