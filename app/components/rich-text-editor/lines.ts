/** Lines of the editor's document. A paragraph can have several, separated by hard breaks. */
import type { ResolvedPos } from "@tiptap/pm/model";
import { TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

/** Returns where the line starts and ends that contains a position. */
function findLine(point: ResolvedPos): { readonly start: number; readonly end: number } {
  const { pos, parent } = point;
  let start = point.start();
  let end = point.end();
  parent.forEach(({ type }, offset) => {
    const place = point.start() + offset;
    if (type.name !== "hardBreak") return;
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
