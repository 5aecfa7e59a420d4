/** Keeps the cursor and the selection where people expect them. */
import { AllSelection, Plugin, Selection, TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { moveDown, selectLine } from "./lines";

/**
 * If the editor is focused without a click, the browser places the cursor before the first
 * paragraph, regardless of the reported selection. New text would then precede a pasted picture.
 */
function placeCursor(view: EditorView): void {
  // Another field that has the focus by now would lose its cursor.
  if (!view.hasFocus()) return;
  // Restores the selection, which the browser forgets while a dialog's field has the focus.
  view.focus();
  const selection = getSelection();
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = selection ?? {};
  if (!anchorNode || !focusNode) return;
  selection?.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
}

/**
 * Selected text isn't visible while something else has the focus, so what is typed next is added
 * instead of replacing it.
 */
export function focusAtCursor(view: EditorView): void {
  const { selection, tr } = view.state;
  if (!view.hasFocus() && !selection.empty) {
    view.dispatch(tr.setSelection(Selection.near(selection.$head, -1)));
  }
  view.focus();
}

/** Scrolls to the cursor after a picture has loaded, because its height moves the text. */
function followLoading(view: EditorView) {
  const { dom } = view;
  const showCursor = () => dom.clientHeight > 0 && view.dispatch(view.state.tr.scrollIntoView());
  dom.addEventListener("load", showCursor, true);
  return { destroy: () => dom.removeEventListener("load", showCursor, true) };
}

export const keepCursor = (): Plugin =>
  new Plugin({
    view: followLoading,
    props: {
      handleDOMEvents: {
        focus: (view) => queueMicrotask(() => placeCursor(view)),
        keydown: moveDown,
        mousedown: selectLine,
        // If an empty editor is selected, the next letter replaces a picture pasted in between.
        selectstart: ({ state }, event) => state.doc.content.size === 2 && event.preventDefault(),
      },
      // The editor's own selections leave out a picture at the beginning, and stop at others.
      createSelectionBetween({ state: { doc, selection } }, anchor, head) {
        const length = Math.abs(anchor.pos - head.pos);
        if (length > 0 && length >= doc.content.size - 1) return new AllSelection(doc);
        if (length === 0 || head.parent.inlineContent) return null;
        // Without a direction, the search would never end.
        const direction = Math.sign(head.pos - selection.head || head.pos - anchor.pos);
        const next = Selection.findFrom(head, direction, true);
        return next && TextSelection.between(anchor, next.$head);
      },
    },
  });
