/**
 * Inserts pasted content and content from other modules into a send box, and removes content that
 * is sent.
 */
import type { JSONContent } from "@tiptap/core";
import { showToast } from "@/components/messager";
import type { RichTextEditorHandle } from "@/components/rich-text-editor";
import { describeMention } from "@/components/rich-text-editor/mention-source";
import { sendFilesToChat } from "@/core/im/im-ui/send-files-to-chat";
import type { SendBoxPayload } from "@/core/im/send-box-bridge";
import { lang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import platform from "@/platform";
import { delay } from "@/utils/delay";
import { fileToBase64 } from "@/utils/file-helper";
import { canBeDrawn } from "@/utils/image";

const COMPOSING_CHECK = 50;

const insertions = new WeakMap<RichTextEditorHandle, Promise<void>>();

/**
 * Removes and returns the whole content of the editor. Waits for pictures that are still being
 * read.
 */
export async function takeMessage(editor: RichTextEditorHandle): Promise<JSONContent | undefined> {
  const insertion = insertions.get(editor);
  if (insertion) {
    const takeOut = editor.endMessage();
    await insertion;
    return takeOut?.();
  }
  if (editor.isEmpty()) return undefined;
  const document = editor.getJSON();
  editor.clearContent();
  return document;
}

/**
 * Waits until the input method has finished, because a change next to an unfinished word would
 * split it.
 */
async function whenComposed({ editor }: RichTextEditorHandle): Promise<void> {
  while (editor?.view.composing && !editor.isDestroyed) await delay(COMPOSING_CHECK);
}

async function readAndInsert(editor: RichTextEditorHandle, files: readonly File[]): Promise<void> {
  const place = editor.keepPicturePlace();
  await insertions.get(editor);
  for (const file of files) {
    try {
      const { base64, name } = await fileToBase64(file);
      await whenComposed(editor);
      place?.insert(base64, name);
    } catch (error) {
      console.warn("A picture can't be read.", error);
      showToast(lang.error("CANNOT_HANDLE_IMAGE"), { type: "danger" });
    }
  }
  place?.release();
}

/** Inserts pictures in the order in which they were added. */
async function insertImages(editor: RichTextEditorHandle, files: readonly File[]): Promise<void> {
  const insertion = readAndInsert(editor, files);
  insertions.set(editor, insertion);
  await insertion;
  if (insertions.get(editor) === insertion) insertions.delete(editor);
}

/** Finds the members with the given names, for callers that don't pass members. */
const findMentioned = (names: string) =>
  names.split(",").map((name) => membersStore.guessMemberInCache(name) ?? name);

function insertMentions(editor: RichTextEditorHandle, { content, members }: SendBoxPayload): void {
  const mentioned = members ?? findMentioned(String(content));
  const mentions = mentioned.flatMap((one) => [
    {
      type: "mention",
      attrs: typeof one === "string" ? { id: one, label: one } : describeMention(one),
    },
    { type: "text", text: " " },
  ]);
  editor.insertContent(mentions);
}

/** Returns whether the caret directly follows a word, so that inserted text needs a space. */
function isBehindWord({ editor }: RichTextEditorHandle): boolean {
  const caret = editor?.state.selection.$from;
  return /\S$/.test(caret?.parent.textBetween(0, caret.parentOffset, "", " ") ?? "");
}

export async function insertPushed(
  editor: RichTextEditorHandle,
  payload: SendBoxPayload,
): Promise<void> {
  const { type, content, isApart } = payload;
  if (!content) return;
  if (type === "image") {
    const files = [content].flat().filter((file): file is File => file instanceof File);
    await insertImages(editor, files);
  } else if (type === "mention") insertMentions(editor, payload);
  else editor.insertText(isApart && isBehindWord(editor) ? ` ${content}` : String(content));
}

const isFolder = async ({ path }: File): Promise<boolean> =>
  Boolean(path) && platform.call("fs.isDirectory", path);

async function sendPastedFiles(files: readonly File[], gid: string): Promise<void> {
  const areFolders = await Promise.all(files.map(isFolder));
  if (areFolders.includes(true))
    showToast(lang.error("UPLOAD_FOLDER_NOT_SUPPORTED"), { type: "warning" });
  await sendFilesToChat(
    files.filter((_, index) => !areFolders[index]),
    gid,
  );
}

/** Collects files that are pasted together, so that the user confirms them only once. */
const pastedFiles = new Map<string, File[]>();

function sendPastedFile(file: File, gid: string): void {
  const files = pastedFiles.get(gid);
  if (files) {
    files.push(file);
    return;
  }
  const started = [file];
  pastedFiles.set(gid, started);
  queueMicrotask(() => {
    pastedFiles.delete(gid);
    void sendPastedFiles(started, gid);
  });
}

export function takePasted(
  editor: RichTextEditorHandle,
  content: string | File,
  gid: string,
): void {
  if (typeof content === "string") editor.insertText(content);
  else if (canBeDrawn(content)) void insertImages(editor, [content]);
  else sendPastedFile(content, gid);
}
