/** Connects a send box to the saved draft of its chat. */
import type { JSONContent } from "@tiptap/core";
import type { RichTextEditorHandle } from "@/components/rich-text-editor";
import { asStop } from "@/core/events";
import { isOpenedActiveChat } from "@/core/im/chat-active-state";
import { chatsStore } from "@/core/im/chats-store";
import { type DraftContent, type DraftEditor, unsentWords } from "@/core/im/unsent-words";
import { onRoutePathChange } from "@/core/ui/router";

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
  /** Updates the draft in the chat lists, which don't show that of the open chat. */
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
  // Not when the box loses the focus: the chat's row would move, and a slow click on another miss it.
  const stop = asStop(onRoutePathChange(() => isOpenedActiveChat(gid) || showInLists()));
  return {
    change: () => drafts.change(gid, editor),
    close() {
      stop();
      showInLists();
      drafts.detach(gid, editor);
    },
  };
}
