/** The way through a chat's messages, and to their menus, for who has no mouse. */
import type { KeyboardEvent } from "react";
import { isComposing } from "@/components/keys";
import { scrollIntoView } from "@/utils/html-helper";
import { ROWS } from "./message-rows";

/** What others wrote may look like a message of its own: only the flow's own ones count. */
const MESSAGES = `${ROWS}.app-message-item > .app-message-body > .app-message-bubble`;
const OWN_KEYS = "input, textarea, select, video, audio";

/**
 * Once something in a message has the focus, arrow keys go from message to message, and Enter opens the
 * menu of the one that they have come to.
 */
export function moveBetweenMessages(event: KeyboardEvent<HTMLElement>): void {
  const { target, currentTarget, key } = event;
  if (event.defaultPrevented || event.altKey || isComposing(event)) return;
  if (!(target instanceof Element) || target.matches(OWN_KEYS)) return;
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
  next.tabIndex = -1;
  // A click gives the focus to the list, whose keys scroll.
  next.addEventListener("pointerdown", () => next.removeAttribute("tabindex"), { once: true });
  next.focus();
  // Lists leave alone what is higher than they are.
  scrollIntoView(next, { behavior: "smooth", block: "nearest" });
}
