import { hasTooManyTags } from "@/utils/parse-html";

/** With fewer lines, the browser may estimate the height of the whole message. */
const MANY = 1000;
const LINES = 50;

/**
 * Splits a text with very many lines into blocks, so that only visible lines are laid out.
 * Otherwise, a log with ten thousand lines blocks the window each time its chat is opened.
 */
export function divideLines(html: string): string {
  if (html.split("<br", MANY + 1).length <= MANY || hasTooManyTags(html)) return html;
  const { body } = new DOMParser().parseFromString(html, "text/html");
  const begin = (): HTMLElement => {
    const block = document.createElement("span");
    block.className = "app-message-lines";
    return block;
  };
  const blocks = [begin()];
  let breaks = 0;
  for (const node of [...body.childNodes]) {
    // A line break at the end of a block adds no extra line.
    blocks.at(-1)?.append(node);
    if (node.nodeName === "BR" && ++breaks % LINES === 0) blocks.push(begin());
  }
  body.append(...blocks);
  return body.innerHTML;
}
