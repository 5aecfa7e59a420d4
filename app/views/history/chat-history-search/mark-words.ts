import { parseHTML } from "@/utils/parse-html";
import { escapeRegExp } from "@/utils/string-helper";

/** Maximum number of highlighted words, because a single letter can occur thousands of times. */
const MOST_MARKS = 500;

/**
 * Highlights words in the texts of HTML. Ignores case. The result is as untrusted as the input and
 * must be sanitized.
 */
export function markWords(html: string, words: readonly string[]): string {
  const wanted = words.filter(Boolean).sort((a, b) => b.length - a.length);
  if (wanted.length === 0) return html;
  const pattern = new RegExp(`(${wanted.map(escapeRegExp).join("|")})`, "iu");
  const parsed = parseHTML(html);
  const walker = parsed.createTreeWalker(parsed.body, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) if (walker.currentNode instanceof Text) texts.push(walker.currentNode);
  let marks = 0;
  for (const text of texts) {
    // Because of the capture group, the matches have odd indexes.
    const pieces = text.data.split(pattern);
    if (pieces.length === 1) continue;
    marks += pieces.length >> 1;
    if (marks > MOST_MARKS) break;
    const nodes = pieces.map((piece, place) => {
      if (place % 2 === 0) return piece;
      const mark = parsed.createElement("span");
      mark.className = "highlight";
      mark.textContent = piece;
      return mark;
    });
    text.replaceWith(...nodes);
  }
  return parsed.body.innerHTML;
}
