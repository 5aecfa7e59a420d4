/**
 * What somebody copies or cuts in one send box goes into another as it was: as a text it would lose its
 * pictures and whom its mentions mean.
 */
import { Fragment, Slice } from "@tiptap/pm/model";
import type { EditorState, Transaction } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import fuid from "@/utils/fuid";

/** On the clipboard this only names the draft, so that nothing of other programs is taken for one. */
const TYPE = "application/x-tavrix-draft";

let copied: { readonly id: string; readonly content: object } | undefined;

/** In the place of the editor's own handler, which would leave no room for the name. */
export function copyDraft(view: EditorView, event: ClipboardEvent): boolean {
  const { state } = view;
  const { clipboardData, type } = event;
  if (state.selection.empty || !clipboardData) return false;
  const slice = state.selection.content();
  const { dom, text } = view.serializeForClipboard(slice);
  copied = { id: fuid(), content: slice.content.toJSON() };
  event.preventDefault();
  clipboardData.clearData();
  clipboardData.setData("text/html", dom.innerHTML);
  clipboardData.setData("text/plain", text);
  clipboardData.setData(TYPE, copied.id);
  if (type === "cut") view.dispatch(state.tr.deleteSelection().scrollIntoView());
  return true;
}

/** Puts the draft whose name is on the clipboard in place of the selection; nothing without one. */
export function takeCopiedDraft(
  { schema, tr }: EditorState,
  data: DataTransfer,
): Transaction | undefined {
  if (!copied || data.getData(TYPE) !== copied.id) return undefined;
  const content = Fragment.fromJSON(schema, copied.content);
  // Whoever goes on writing does so behind a picture, not in its place.
  const isOpen = content.lastChild?.isTextblock ?? true;
  const slice = Slice.maxOpen(isOpen ? content : content.addToEnd(schema.node("paragraph")));
  return tr.replaceSelection(slice);
}
