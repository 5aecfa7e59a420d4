/**
 * Renders the lines of a code block. Long code is divided into parts, so that highlighting one of
 * them doesn't lay out the others again.
 */
import type { TextPart } from "@/utils/cut-text";
import type { Line, Token } from "./worker";

function drawToken({ content, color }: Token): Node | string {
  // Most words have the colour of the whole block.
  if (!color || color === "var(--code-text)") return content;
  const element = document.createElement("span");
  element.textContent = content;
  element.style.color = color;
  return element;
}

const drawLine = (line: Line, index: number): readonly (Node | string)[] => [
  ...(index > 0 ? ["\n"] : []),
  ...line.map(drawToken),
];

function createPart({ text, lines }: TextPart): HTMLElement {
  const part = document.createElement("span");
  part.className = "part";
  part.style.containIntrinsicHeight = `auto ${lines}lh`;
  part.textContent = text;
  return part;
}

/** Shows code without colours. */
export function drawPlain(holder: HTMLElement, parts: readonly TextPart[]): void {
  if (parts.length > 1) holder.replaceChildren(...parts.map(createPart));
  else holder.textContent = parts[0]?.text ?? "";
}

/** Shows the highlighted lines of a part. */
export const drawColoured = (part: Element | undefined, lines: readonly Line[]): void =>
  part?.replaceChildren(...lines.flatMap(drawLine));
