/** What somebody typed, while its chat has no send box or before the chat has taken it. */
import type { JSONContent } from "@tiptap/core";
import type { RichTextEditorHandle } from "@/components/rich-text-editor";
import { chatsStore } from "@/core/im/chats-store";
import { setChatCacheState, takeOutChatCacheState } from "@/core/im/im-ui/view-cache";
import { lang } from "@/core/lang";
import { limitStringLength } from "@/utils/string-helper";

/** A row in a list of chats shows less. */
const SHOWN_LENGTH = 200;

const isDocument = (value: unknown): value is JSONContent =>
  typeof value === "object" && value !== null && "content" in value;

function takeOut(gid: string): JSONContent | undefined {
  const kept = takeOutChatCacheState(gid, "draft");
  return isDocument(kept) ? kept : undefined;
}

export function keepDraft(gid: string, document: JSONContent): void {
  const content = [...(document.content ?? []), ...(takeOut(gid)?.content ?? [])];
  setChatCacheState(gid, { draft: { type: "doc", content } });
}

/** Puts a text before whatever the editor holds; false without an editor. Nobody has typed it just now. */
export function putIntoEditor(
  { editor }: RichTextEditorHandle,
  { content = [] }: JSONContent,
): boolean {
  if (!editor) return false;
  // Undoing goes back to this text, not to an empty editor.
  const change = editor.chain().setMeta("addToHistory", false).setMeta("preventUpdate", true);
  if (editor.isEmpty) {
    change.setContent({ type: "doc", content }, { emitUpdate: false }).run();
    editor.commands.setTextSelection(editor.state.doc.content.size);
  } else change.insertContentAt(0, content).run();
  return true;
}

/** Gives the editor what was kept for it, once. */
export function restoreDraft(gid: string, handle: RichTextEditorHandle): void {
  const document = takeOut(gid);
  if (document && !putIntoEditor(handle, document)) keepDraft(gid, document);
}

function summarize({ editor, getText }: RichTextEditorHandle): string {
  if (editor?.state.doc.firstChild?.type.name === "image") {
    return lang.string("chat.message.type.image");
  }
  return limitStringLength(getText() ?? "", SHOWN_LENGTH);
}

/** Lists of chats show what is begun in a chat. */
export function showDraftInLists(gid: string, handle: RichTextEditorHandle): void {
  const chat = chatsStore.peekCacheItem(gid);
  const draft = summarize(handle);
  if (!chat || draft === (chat.draft ?? "")) return;
  chat.draft = draft;
  chat.lastAccessTime = Date.now();
  chatsStore.store(chat, { putToDatabase: false });
}
