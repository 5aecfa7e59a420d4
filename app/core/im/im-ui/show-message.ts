/** Shows a message in its chat, or in a dialog if it is too old. */
import { isKeyboardInUse } from "@/components/keys";
import { executeCommand } from "@/core/commander";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { isRoutePathMatch, setRoutePath } from "@/core/ui/router";
import { delay } from "@/utils/delay";
import { scrollIntoView } from "@/utils/html-helper";

const DEFAULT_PAGES = 5;
const CHAT_OPENS = 1000;
/** Long lists are rendered step by step. */
const LONGEST_DRAWING = 5000;
const LOOK_AGAIN = 100;
const HIGHLIGHT = "highlight-focus";
const HIGHLIGHT_AFTER = 500;
const HIGHLIGHT_LASTS = 5000;

/** Moves the focus along if it is on a quote in the list, which will be out of view. */
function focusMessage(message: HTMLElement, list: Element | null): void {
  if (!isKeyboardInUse() || !list?.contains(document.activeElement)) return;
  const bubble = message.querySelector<HTMLElement>(".app-message-bubble");
  if (!bubble) return;
  if (!bubble.hasAttribute("tabindex")) bubble.tabIndex = -1;
  bubble.focus({ preventScroll: true });
}

/** Returns false if the message isn't in the page. */
function scrollToMessage(id: number): boolean {
  const element = document.getElementById(`message-${id}`);
  if (!element) return false;
  const list = element.closest(".app-message-list");
  for (const other of list?.querySelectorAll(`.${HIGHLIGHT}`) ?? []) {
    other.classList.remove(HIGHLIGHT);
  }
  // First, because the list scrolls to a focused element by itself.
  focusMessage(element, list);
  if (!scrollIntoView(element, { behavior: "smooth", block: "center" })) return false;
  setTimeout(() => {
    element.classList.add(HIGHLIGHT);
    setTimeout(() => element.classList.remove(HIGHLIGHT), HIGHLIGHT_LASTS);
  }, HIGHLIGHT_AFTER);
  return true;
}

/** Waits until a message in the chat's list is rendered. */
async function scrollWhenDrawn(id: number): Promise<boolean> {
  for (let time = 0; time < LONGEST_DRAWING; time += LOOK_AGAIN) {
    await delay(LOOK_AGAIN);
    if (scrollToMessage(id)) return true;
  }
  return false;
}

/**
 * Shows a message in its chat and loads older messages if necessary. Returns false if it isn't
 * found.
 */
export async function showMessageInList(
  gid: string,
  id: number,
  maxPages = DEFAULT_PAGES,
): Promise<boolean> {
  if (!isRoutePathMatch("chats", "*", gid)) {
    setRoutePath("chats", "recents", gid);
    await delay(CHAT_OPENS);
  }
  if (scrollToMessage(id)) return true;
  if (maxPages <= 0) return false;
  const message = await chatMessagesStore.asyncGetMessage(gid, id, "id");
  if (!message) return false;
  const { index } = message;
  for (let pages = 0; ; pages++) {
    const { list } = chatMessagesListStore.getList(gid);
    if (list.includes(index)) return scrollWhenDrawn(id);
    const [first = index] = list;
    if (first < index || pages >= maxPages) return false;
    if (!(await chatMessagesListStore.loadMoreList(gid))) return false;
  }
}

/** @param gid can be empty if the message is in memory */
export async function showChatMessage(
  gid: string | null | undefined,
  id: number,
  maxPages?: number,
): Promise<unknown> {
  const cgid = gid || chatMessagesStore.peekCacheItem(id)?.cgid;
  if (!cgid) return false;
  return (
    (await showMessageInList(cgid, id, maxPages)) || executeCommand("showMessageInDialog", id, cgid)
  );
}
