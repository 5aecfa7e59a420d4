/** To-dos of the company's office suite, made from chat messages. */
import type { ChatMessage } from "@/core/im/chat-message";
import { socket } from "@/core/server/app-socket";
import { escapeAttribute } from "@/utils/html-helper";
import { parse } from "@/utils/markdown";
import { sanitizeHTML } from "@/utils/sanitize-html";
import { limitStringLength } from "@/utils/string-helper";

export interface Todo {
  /** Of a to-do that exists already. */
  readonly id?: number;
  readonly name?: string;
  /** Markdown here, HTML at the server. */
  readonly desc?: string;
  /** From "1" to "4". */
  readonly pri?: string;
  /** As "yyyy-MM-dd". */
  readonly date?: string;
  /** As "HH:mm"; both or neither. */
  readonly begin?: string;
  readonly end?: string;
  readonly type?: string;
}

const LONGEST_NAME = 145;

/** The first line says what a message is about, unless somebody has marked a better piece. */
export function nameTodo(shown: string, selected = ""): string {
  const firstLineEnd = shown.indexOf("\n");
  const firstLine = firstLineEnd > 0 ? shown.slice(0, firstLineEnd) : shown;
  const name = selected && shown.includes(selected) ? selected : firstLine;
  return name.length > LONGEST_NAME ? limitStringLength(name, LONGEST_NAME - 1) : name;
}

/** What the user sees of the message names the to-do, what was written describes it. */
export function createTodoFromMessage({ id, content = "" }: ChatMessage): Todo {
  const contents = document.querySelectorAll<HTMLElement>(`#message-${id} .content`);
  // biome-ignore lint/performance/useDomNodeTextContent: only the drawn text has its lines
  const shown = contents[contents.length - 1]?.innerText ?? "";
  return { desc: content, name: nameTodo(shown, getSelection()?.toString()) };
}

/** The office suite shows the HTML; whoever edits it gets the source back. */
function describe(source: string): string {
  const html = sanitizeHTML(parse(source));
  const kept = escapeAttribute(source);
  return `${html}<div class="hidden krt-todo-source" style="display: none">${kept}</div>`;
}

/** Answers the to-do as it was saved. */
export const createTodo = (todo: Todo): Promise<unknown> => {
  const { type = "custom", desc } = todo;
  const saved = { ...todo, type, ...(desc && { desc: describe(desc) }) };
  return socket.sendAndListen({ method: "todoupsert", params: [saved] });
};
