/** Keeps pictures, and the text around them, in their places. */
import type { Editor, EditorEvents, JSONContent } from "@tiptap/core";
import { NodeSelection, Plugin, TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { isComposing } from "@/components/keys";

/** Position for pictures that are still being read. */
export interface PicturePlace {
  /** Inserts a picture there in its own paragraph. The next one follows it. */
  insert(src: string, alt?: string): void;
  /** Call this after the last picture. */
  release(): void;
}

const IS_PICTURE = "isPicture";

/** Moves the cursor behind a selected picture, so that typing doesn't replace it. */
export function leavePicture(view: EditorView): boolean {
  const { selection, doc, schema, tr } = view.state;
  if (!(selection instanceof NodeSelection) || selection.node.type.name !== "image") return false;
  const { to } = selection;
  if (!doc.nodeAt(to)?.isTextblock) tr.insert(to, schema.node("paragraph"));
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, to + 1)));
  return true;
}

/** Typed text and new lines follow a selected picture instead of replacing it. */
export const keepSelectedPicture = (): Plugin =>
  new Plugin({
    props: {
      handleKeyDown(view, event) {
        if (event.key === "Enter" || isComposing(event)) leavePicture(view);
        return false;
      },
      handleTextInput(view, _from, _to, text) {
        if (!leavePicture(view)) return false;
        view.dispatch(view.state.tr.insertText(text).scrollIntoView());
        return true;
      },
    },
  });

/** Returns the nearest position between two paragraphs. */
function findLine({ state }: Editor, place: number): number {
  const point = state.doc.resolve(place);
  if (point.depth === 0) return place;
  if (point.parentOffset === 0) return point.before();
  return point.parentOffset === point.parent.content.size ? point.after() : place;
}

/** Tracks the current cursor position: pictures are inserted before it, and text after it. */
function followCaret(editor: Editor) {
  const { from } = editor.state.selection;
  const place = { start: from, end: from, isAtCaret: true };
  const follow = ({ transaction }: EditorEvents["transaction"]): void => {
    const { mapping, selection } = transaction;
    const isPicture = transaction.getMeta(IS_PICTURE) === true;
    if (isPicture && place.isAtCaret) place.start = place.end = selection.from;
    else {
      place.start = mapping.map(place.start, isPicture ? 1 : -1);
      place.end = mapping.map(place.end);
    }
    place.isAtCaret = place.start === selection.from;
  };
  editor.on("transaction", follow);
  return { place, release: () => void editor.off("transaction", follow) };
}

/** Remembers the current cursor position until the first picture is inserted. */
export function keepPicturePlace(editor: Editor): PicturePlace {
  leavePicture(editor.view);
  const { place, release } = followCaret(editor);
  return {
    insert(src, alt = "") {
      if (editor.isDestroyed) return;
      const picture = { type: "image", attrs: { src, alt } };
      const change = editor.chain().setMeta(IS_PICTURE, true);
      if (place.isAtCaret) change.insertContent([picture, { type: "paragraph" }]).run();
      else {
        const line = findLine(editor, place.start);
        change.insertContentAt(line, picture, { updateSelection: false }).run();
      }
    },
    release,
  };
}

/** See `RichTextEditorHandle.endMessage`. */
export function endMessage(editor: Editor): () => JSONContent | undefined {
  const { place, release } = followCaret(editor);
  return () => {
    release();
    if (editor.isDestroyed) return undefined;
    const { start, end } = place;
    const { state, view } = editor;
    const message = state.tr.delete(start, end).doc.toJSON();
    view.dispatch(state.tr.delete(end, state.doc.content.size).delete(0, start));
    return message;
  };
}
