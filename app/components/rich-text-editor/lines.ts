/** Lines of the editor's document. A paragraph can have several, separated by hard breaks. */
import type { Node, ResolvedPos } from "@tiptap/pm/model";
import { type Command, TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

const isBreak = ({ type }: Node): boolean => type.name === "hardBreak";

/** Returns where the line starts and ends that contains a position. */
function findLine(point: ResolvedPos): { readonly start: number; readonly end: number } {
  const { pos, parent } = point;
  let start = point.start();
  let end = point.end();
  parent.forEach((node, offset) => {
    const place = point.start() + offset;
    if (!isBreak(node)) return;
    if (place < pos) start = place + 1;
    else end = Math.min(end, place);
  });
  return { start, end };
}

/** Selects the line of a triple click. The editor itself would select the whole paragraph. */
export function selectLine(view: EditorView, event: MouseEvent): boolean {
  const { doc, tr } = view.state;
  const place = view.posAtCoords({ left: event.clientX, top: event.clientY });
  const point = doc.resolve(place?.pos ?? 0);
  if (event.detail < 3 || !point.parent.isTextblock) return false;
  event.preventDefault();
  const { start, end } = findLine(point);
  view.dispatch(tr.setSelection(TextSelection.create(doc, start, end)));
  return true;
}

/** Indents the selected lines between "```" marks. Elsewhere, Tab leaves the editor. */
export const indentCode: Command = ({ doc, selection, tr }, dispatch) => {
  const { $from, from, to, empty } = selection;
  const isCode = doc.textBetween(0, from, "\n").split("```").length % 2 === 0;
  if (!isCode) return false;
  const first = empty ? from : findLine($from).start;
  tr.insertText("\t", first);
  doc.nodesBetween(first, to, (node, place) => {
    const start = place + 1;
    const isLine = node.isTextblock || isBreak(node);
    if (isLine && start > first && start < to) tr.insertText("\t", tr.mapping.map(start));
  });
  dispatch?.(tr.scrollIntoView());
  return true;
};

/**
 * Leaves Down at the end of a line to the browser, unless the mention list handles it. The editor
 * would skip the empty lines below.
 */
export function moveDown(view: EditorView, event: KeyboardEvent): boolean {
  if (event.key !== "ArrowDown" || view.composing) return false;
  // The editor's selection can still be that before the last key.
  const { focusNode, focusOffset = 0 } = getSelection() ?? {};
  if (!focusNode || !view.dom.contains(focusNode)) return false;
  const { nodeAfter } = view.state.doc.resolve(view.posAtDOM(focusNode, focusOffset));
  if (!nodeAfter || !isBreak(nodeAfter)) return false;
  if (view.someProp("handleKeyDown", (handle) => handle(view, event))) event.preventDefault();
  return true;
}
