/** Creates to-dos in the company's office suite from chat messages. */
import emojiToolkit from "@/components/emoji";
import type { ChatMessage } from "@/core/im/chat-message";
import { socket } from "@/core/server/app-socket";
import { escapeAttribute } from "@/utils/html-helper";
import { changeEmojiNames, parseMessage } from "@/utils/message-markdown";
import { sanitizeHTML } from "@/utils/sanitize-html";
import { limitStringLength, restoreMessageContainAt } from "@/utils/string-helper";

export interface Todo {
  /** Only set for existing to-dos. */
  readonly id?: number;
  readonly name?: string;
  /** Markdown; the server stores it as HTML. */
  readonly desc?: string;
  /** Priority from "1" to "4". */
  readonly pri?: string;
  /** Format: "yyyy-MM-dd". */
  readonly date?: string;
  /** Format: "HH:mm". `begin` and `end` are set together or not at all. */
  readonly begin?: string;
  readonly end?: string;
  readonly type?: string;
}

declare module "@/core/server/server-methods" {
  interface ServerMethods {
    todoUpsert: (todo: Todo) => unknown;
  }
}

const LONGEST_NAME = 145;

/** Uses the selected text if it is part of the message, otherwise the first line. */
export function nameTodo(shown: string, selected = ""): string {
  const firstLineEnd = shown.indexOf("\n");
  const firstLine = firstLineEnd > 0 ? shown.slice(0, firstLineEnd) : shown;
  const name = selected && shown.includes(selected) ? selected : firstLine;
  return name.length > LONGEST_NAME ? limitStringLength(name, LONGEST_NAME - 1) : name;
}

/**
 * The name comes from the displayed text, the description from the Markdown source. The office suite
 * doesn't know the chat's mentions and emoji.
 *
 * @param page contains the message; the history has a window of its own
 */
export function createTodoFromMessage(
  { id, content = "" }: ChatMessage,
  page: Document = document,
): Todo {
  const contents = page.querySelectorAll<HTMLElement>(`#message-${id} .content`);
  // biome-ignore lint/performance/useDomNodeTextContent: only the drawn text has its lines
  const shown = contents[contents.length - 1]?.innerText ?? "";
  const source = String(restoreMessageContainAt(content));
  const desc = changeEmojiNames(source, emojiToolkit.shortnameToUnicode);
  return { desc, name: nameTodo(shown, page.getSelection()?.toString()) };
}

/** The HTML is displayed by the office suite. It contains the source for later editing. */
function describe(source: string): string {
  const html = sanitizeHTML(parseMessage(source));
  const kept = escapeAttribute(source);
  return `${html}<div class="hidden krt-todo-source" style="display: none">${kept}</div>`;
}

/** Saves the to-do and returns the saved version. */
export const createTodo = (todo: Todo): Promise<unknown> => {
  const { type = "custom", desc } = todo;
  const saved = { ...todo, type, ...(desc && { desc: describe(desc) }) };
  return socket.sendAndListen({ method: "todoUpsert", params: [saved] });
};
