/** With fewer, the message's own height could be an estimate. */
const MANY = 1000;
const LINES = 50;

/**
 * Divides a text of very many lines into blocks, so that only those in view are laid out: a log of
 * ten thousand lines held the window up each time its chat was opened.
 */
export function divideLines(html: string): string {
  if (html.split("<br", MANY + 1).length <= MANY) return html;
  const { body } = new DOMParser().parseFromString(html, "text/html");
  const begin = (): HTMLElement => {
    const block = document.createElement("span");
    block.className = "app-message-lines";
    return block;
  };
  const blocks = [begin()];
  let breaks = 0;
  for (const node of [...body.childNodes]) {
    // The break at a block's end makes no line of its own.
    blocks.at(-1)?.append(node);
    if (node.nodeName === "BR" && ++breaks % LINES === 0) blocks.push(begin());
  }
  body.append(...blocks);
  return body.innerHTML;
}
