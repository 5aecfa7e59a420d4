/** The way through a chat's messages, and to their menus, for who has no mouse. */
import type { KeyboardEvent as ReactKeyboardEvent } from "react";
import { isComposing } from "@/components/keys";
import { scrollIntoView } from "@/utils/html-helper";
import { boundsOf } from "@/utils/page-zoom";
import { ROWS, walkRows } from "./message-rows";

const BUBBLE = ".app-message-body > .app-message-bubble";
/** What others wrote may look like a message of its own: only the flow's own ones count. */
const MESSAGES = `${ROWS}.app-message-item > ${BUBBLE}`;
const OWN_KEYS = "input, textarea, select, video, audio";

/** Gives a message the flow's only tab stop. */
function makeTabStop(flow: Element, bubble: HTMLElement): void {
  for (const last of flow.querySelectorAll(`${MESSAGES}[tabindex]`)) {
    if (last !== bubble) last.removeAttribute("tabindex");
  }
  if (bubble.tabIndex === 0) return;
  bubble.tabIndex = 0;
  // A click gives the focus to the list, whose keys scroll.
  bubble.addEventListener("pointerdown", () => bubble.removeAttribute("tabindex"), { once: true });
}

/** The message that was visited last, or the newest one: in either case one that is in view. */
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
 * Lets Tab go from the list that holds a flow to one of its messages, and back with Shift. The answer
 * ends that.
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
 * From a message, and from what has the focus in it, arrow keys go to the next one. Enter opens the menu of
 * the one that they have come to, or chooses it while messages are being chosen, as Space does then.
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
    target.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true }));
    return;
  }
  if (key !== "ArrowUp" && key !== "ArrowDown") return;
  const messages = [...currentTarget.querySelectorAll<HTMLElement>(MESSAGES)];
  const current = messages.findIndex((bubble) =>
    bubble.closest(".app-message-item")?.contains(target),
  );
  if (current < 0) return;
  event.preventDefault();
  // The sender's name stands above the first message.
  const isAbove = !messages[current]?.contains(target);
  const next = messages[key === "ArrowUp" ? current - 1 : isAbove ? current : current + 1];
  if (!next) {
    // Older ones come once the list has reached its end.
    const block = key === "ArrowUp" ? "start" : "end";
    scrollIntoView(currentTarget, { behavior: "smooth", block });
    return;
  }
  makeTabStop(currentTarget, next);
  next.focus();
  // Lists leave alone what is higher than they are.
  scrollIntoView(next, { behavior: "smooth", block: "nearest" });
}
