/**
 * Renders the lines of a code block. Long code is divided into parts, so that highlighting one of
 * them doesn't lay out the others again.
 */
import type { Line, Token } from "./worker";

const LINES_PER_SLICE = 200;

export function cutIntoSlices(code: string): readonly string[] {
  const lines = code.split(/\r?\n/);
  return Array.from({ length: Math.ceil(lines.length / LINES_PER_SLICE) }, (_, index) =>
    lines.slice(index * LINES_PER_SLICE, (index + 1) * LINES_PER_SLICE).join("\n"),
  );
}

function drawToken({ content, color }: Token): Node | string {
  if (!color) return content;
  const element = document.createElement("span");
  element.textContent = content;
  element.style.color = color;
  return element;
}

const drawLine = (line: Line, index: number): readonly (Node | string)[] => [
  ...(index > 0 ? ["\n"] : []),
  ...line.map(drawToken),
];

function createPart(slice: string, lineEnd: string): HTMLElement {
  const part = document.createElement("span");
  part.className = "part";
  part.style.containIntrinsicHeight = `auto ${slice.split("\n").length}lh`;
  part.textContent = slice + lineEnd;
  return part;
}

/** Shows code without colours. */
export function drawPlain(holder: HTMLElement, slices: readonly string[]): void {
  if (slices.length === 1) holder.textContent = slices.join();
  else {
    const last = slices.length - 1;
    holder.replaceChildren(
      ...slices.map((slice, index) => createPart(slice, index < last ? "\n" : "")),
    );
  }
}

/** Replaces a part with its highlighted lines. */
export function drawColoured(
  holder: HTMLElement,
  lines: readonly Line[],
  index: number,
  count: number,
): void {
  const part = count === 1 ? holder : holder.children[index];
  part?.replaceChildren(...lines.flatMap(drawLine), ...(index < count - 1 ? ["\n"] : []));
}
