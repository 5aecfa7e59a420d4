import type { Attachment } from "@dev-server/company/attachments";
import type { Message } from "@dev-server/company/types";
import type { Context } from "@dev-server/context";

export interface KnownFile {
  id: number;
  name: string;
  /** Set for files of the prepared company, which are generated. Uploaded files are on disk. */
  attachment?: Attachment;
}

export function findFile({ store }: Context, id: number): KnownFile | undefined {
  const uploaded = store.file(id);
  if (uploaded) return uploaded;
  const { chats, messages } = store.company;
  const message = messages.byId(id);
  const chat = message && chats.byGid(message.cgid);
  const file = chat && messages.file(chat, message.index);
  return file?.id === id ? { ...file, name: file.attachment.name } : undefined;
}

/** A file is open to the readers of every chat that it was sent or forwarded to. */
export function mayHaveFile({ store }: Context, person: number, id: number): boolean {
  const first = store.company.messages.byId(id)?.cgid;
  const chats = first ? [first, ...store.chatsWithFile(id)] : store.chatsWithFile(id);
  for (const gid of chats) {
    const chat = store.chat(gid);
    if (chat && store.mayRead(chat, person)) return true;
  }
  return false;
}

/** Opens a forwarded file to its new chat, provided that the sender has access to it. */
export function shareFile(context: Context, message: Message): void {
  if (message.contentType !== "file" && message.contentType !== "image") return;
  const id = fileIdIn(message.content);
  if (id === undefined || !findFile(context, id)) return;
  if (!mayHaveFile(context, message.user, id)) return;
  if ([...context.store.chatsWithFile(id)].includes(message.cgid)) return;
  context.store.change({ kind: "share", file: id, cgid: message.cgid });
}

function fileIdIn(content: string): number | undefined {
  try {
    const { id } = JSON.parse(content) as { id?: unknown };
    return Number.isSafeInteger(id) ? (id as number) : undefined;
  } catch {
    return undefined;
  }
}
