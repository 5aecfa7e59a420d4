/** Copying, pasting and dropping. */
import { Plugin, Selection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import type { RefObject } from "react";
import { copyDraft, takeCopiedDraft } from "./copied-draft";
import { leavePicture } from "./picture-place";

type Take = (content: string | File) => unknown;

const isFormatted = (type: string): boolean => type === "text/html" || type === "text/markhtml";

function handOverPasted(data: DataTransfer, take: Take): void {
  // Read it now, because later the next keys would precede it if the other program is slow.
  const text = data.getData("text/plain");
  // Spreadsheets copy cells as text and as a picture.
  const hasCells = text !== "" && /<table\b/i.test(data.getData("text/html"));
  for (const item of data.items) {
    const file = isFormatted(item.type) || hasCells ? null : item.getAsFile();
    if (file) take(file);
  }
  if (text) take(text);
}

/** Always uses the latest properties. */
export function handlePaste(latest: RefObject<{ onPaste?: Take }>): Plugin {
  const paste = (view: EditorView, event: ClipboardEvent): boolean => {
    const { onPaste } = latest.current;
    const { clipboardData } = event;
    event.preventDefault();
    if (!clipboardData || !onPaste) return true;
    leavePicture(view);
    const draft = takeCopiedDraft(view.state, clipboardData);
    if (draft) view.dispatch(draft.scrollIntoView());
    else handOverPasted(clipboardData, onPaste);
    return true;
  };
  /** Dropped text is pasted at the drop position. Files are handled by the surrounding view. */
  const drop = (view: EditorView, event: DragEvent): boolean => {
    const { dataTransfer, clientX, clientY } = event;
    if (view.dragging || !dataTransfer) return false;
    const text = dataTransfer.files.length === 0 && dataTransfer.getData("text/plain");
    if (!text) return true;
    event.preventDefault();
    const place = view.posAtCoords({ left: clientX, top: clientY });
    if (place) {
      const { doc, tr } = view.state;
      view.dispatch(tr.setSelection(Selection.near(doc.resolve(place.pos))));
    }
    view.focus();
    latest.current.onPaste?.(text);
    return true;
  };
  // The browser adds a file for a dragged picture. The window would offer to send it.
  const dragstart = (_view: EditorView, event: DragEvent) => event.dataTransfer?.items.clear();
  return new Plugin({
    props: { handleDOMEvents: { copy: copyDraft, cut: copyDraft, paste, dragstart, drop } },
  });
}
