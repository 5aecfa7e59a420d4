/** Connects a send box to the saved draft of its chat. */
import type { JSONContent } from "@tiptap/core";
import type { RichTextEditorHandle } from "@/components/rich-text-editor";
import { chatsStore } from "@/core/im/chats-store";
import { type DraftContent, type DraftEditor, unsentWords } from "@/core/im/unsent-words";

const { drafts } = unsentWords;

/** Inserts content at the beginning without triggering update events. */
function prepend({ editor }: RichTextEditorHandle, given: DraftContent): void {
  if (!editor) return;
  const content = [...given] as JSONContent[];
  // Keep the restored text when the user undoes their changes.
  const change = editor.chain().setMeta("addToHistory", false).setMeta("preventUpdate", true);
  if (editor.isEmpty) {
    change.setContent({ type: "doc", content }, { emitUpdate: false }).run();
    editor.commands.setTextSelection(editor.state.doc.content.size);
  } else change.insertContentAt(0, content).run();
}

export interface SendBoxDraft {
  /** Schedules saving the changed content. */
  change(): void;
  /** Updates the draft in the chat lists. */
  showInLists(): void;
  /** Keeps the draft when the send box is removed. */
  close(): void;
}

/** Restores the draft in the editor, and saves changes from then on. */
export function openDraft(
  gid: string,
  handle: RichTextEditorHandle,
  onFill: () => void,
): SendBoxDraft {
  const editor: DraftEditor = {
    read: () => (handle.isEmpty() === false && handle.getJSON()?.content) || [],
    prepend(content) {
      prepend(handle, content);
      onFill();
    },
  };
  const showInLists = (): void => {
    if (!drafts.isAttached(gid, editor) || !drafts.updateSummary(gid)) return;
    const chat = chatsStore.peekCacheItem(gid);
    if (!chat) return;
    chat.draft = drafts.getSummary(gid);
    chat.draftTime = drafts.getTime(gid);
    chat.lastAccessTime = Math.max(chat.$get("lastAccessTime") ?? 0, chat.draftTime);
    chatsStore.store(chat, { putToDatabase: false });
  };
  drafts.attach(gid, editor);
  return {
    change: () => drafts.change(gid, editor),
    showInLists,
    close() {
      showInLists();
      drafts.detach(gid, editor);
    },
  };
}
