import type { Editor, EditorEvents } from "@tiptap/core";

/** Where pictures that still have to be read will stand. */
export interface PicturePlace {
  /** Puts a picture there, on a line of its own; the next one follows it. */
  insert(src: string, alt?: string): void;
  /** No more pictures come. */
  release(): void;
}

const IS_PICTURE = "isPicture";

/** Between two paragraphs rather than inside an edge of one. */
function findLine({ state }: Editor, place: number): number {
  const point = state.doc.resolve(place);
  if (point.depth === 0) return place;
  if (point.parentOffset === 0) return point.before();
  return point.parentOffset === point.parent.content.size ? point.after() : place;
}

/** Keeps the caret's place of this moment, whatever is typed before the first picture is here. */
export function keepPicturePlace(editor: Editor): PicturePlace {
  let place = editor.state.selection.from;
  let isAtCaret = true;
  const follow = ({ transaction }: EditorEvents["transaction"]): void => {
    const { mapping, selection } = transaction;
    const isPicture = transaction.getMeta(IS_PICTURE) === true;
    place = isPicture && isAtCaret ? selection.from : mapping.map(place, isPicture ? 1 : -1);
    isAtCaret = place === selection.from;
  };
  editor.on("transaction", follow);
  return {
    insert(src, alt = "") {
      if (editor.isDestroyed) return;
      const picture = { type: "image", attrs: { src, alt } };
      const change = editor.chain().setMeta(IS_PICTURE, true);
      if (isAtCaret) change.insertContent([picture, { type: "paragraph" }]).run();
      else {
        const line = findLine(editor, place);
        change.insertContentAt(line, picture, { updateSelection: false }).run();
      }
    },
    release: () => void editor.off("transaction", follow),
  };
}
