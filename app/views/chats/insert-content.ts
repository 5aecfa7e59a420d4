/** Puts into a send box what was pasted, or what other modules hand over. */
import { showMessager } from "@/components/messager";
import type { RichTextEditorHandle } from "@/components/rich-text-editor";
import type { SendBoxPayload } from "@/core/im/send-box-bridge";
import { sendFilesToChat } from "@/core/im/send-files-to-chat";
import { lang } from "@/core/lang";
import { fileToBase64 } from "@/utils/file-helper";

const insertions = new WeakMap<RichTextEditorHandle, Promise<void>>();

/** While pictures are still being read, what ends with the last of them. */
export const whenInserted = (editor: RichTextEditorHandle): Promise<void> | undefined =>
  insertions.get(editor);

async function readAndInsert(editor: RichTextEditorHandle, files: readonly File[]): Promise<void> {
  await insertions.get(editor);
  for (const file of files) {
    try {
      const { base64, name } = await fileToBase64(file);
      editor.setImage(base64, name);
    } catch (error) {
      console.warn("A picture can't be read.", error);
      showMessager(lang.error("CANNOT_HANDLE_IMAGE"), { type: "danger" });
    }
  }
}

/** One after the other, in the order in which they came. */
async function insertImages(editor: RichTextEditorHandle, files: readonly File[]): Promise<void> {
  const insertion = readAndInsert(editor, files);
  insertions.set(editor, insertion);
  await insertion;
  if (insertions.get(editor) === insertion) insertions.delete(editor);
}

function insertMentions(editor: RichTextEditorHandle, names: string): void {
  const mentions = names.split(",").flatMap((name) => [
    { type: "mention", attrs: { id: name, label: name } },
    { type: "text", text: " " },
  ]);
  editor.insertContent(mentions);
}

export async function insertPushed(
  editor: RichTextEditorHandle,
  { type, content }: SendBoxPayload,
): Promise<void> {
  if (!content) return;
  if (type === "image") {
    const files = [content].flat().filter((file): file is File => file instanceof File);
    await insertImages(editor, files);
  } else if (type === "mention") insertMentions(editor, String(content));
  else editor.insertText(String(content));
}

/** Files that are pasted together are asked about together. */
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
    void sendFilesToChat(started, gid);
  });
}

export function takePasted(
  editor: RichTextEditorHandle,
  content: string | File,
  gid: string,
): void {
  if (typeof content === "string") editor.insertText(content);
  else if (content.type.includes("image/")) void insertImages(editor, [content]);
  else sendPastedFile(content, gid);
}
