/**
 * Copies content between send boxes with its pictures and mentions, which plain text would lose.
 */
import { Fragment, Slice } from "@tiptap/pm/model";
import type { EditorState, Transaction } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import fuid from "@/utils/fuid";

/** The clipboard only contains the draft's id, so that data of other programs isn't accepted. */
const TYPE = "application/x-tavrix-draft";

let copied: { readonly id: string; readonly content: object } | undefined;

/** Replaces the editor's own copy handler, which clears other clipboard types. */
export function copyDraft(view: EditorView, event: ClipboardEvent): boolean {
  const { state } = view;
  const { clipboardData, type } = event;
  if (state.selection.empty || !clipboardData) return false;
  const slice = state.selection.content();
  const { dom, text } = view.serializeForClipboard(slice);
  copied = { id: fuid(), content: slice.content.toJSON() };
  event.preventDefault();
  clipboardData.clearData();
  // Other programs would drop tabs and several spaces.
  dom.style.whiteSpace = "pre-wrap";
  clipboardData.setData("text/html", dom.outerHTML);
  clipboardData.setData("text/plain", text);
  clipboardData.setData(TYPE, copied.id);
  if (type === "cut") view.dispatch(state.tr.deleteSelection().scrollIntoView());
  return true;
}

/** Replaces the selection with the draft from the clipboard, if there is one. */
export function takeCopiedDraft(
  { schema, tr }: EditorState,
  data: DataTransfer,
): Transaction | undefined {
  if (!copied || data.getData(TYPE) !== copied.id) return undefined;
  const content = Fragment.fromJSON(schema, copied.content);
  // After a picture, the cursor must be behind it, or the next text would replace the picture.
  const isOpen = content.lastChild?.isTextblock ?? true;
  const slice = Slice.maxOpen(isOpen ? content : content.addToEnd(schema.node("paragraph")));
  return tr.replaceSelection(slice);
}
