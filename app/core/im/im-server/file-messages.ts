/** Sends files and pictures: uploads the content, then sends a message with its description. */
import { type MessagerOptions, showToast } from "@/components/messager";
import { FileData, type FileSource } from "@/core/files/file-data";
import { FILE_BROAD_MESSAGE_TYPES } from "@/core/files/file-rtc-model";
import {
  checkUploadFileSize,
  type OnFileProgress,
  type UploadFileOptions,
  uploadFile,
} from "@/core/files/files-network";
import { filesStore } from "@/core/files/files-store";
import { findUnreadable } from "@/core/files/find-unreadable";
import type { Chat } from "@/core/im/chat";
import { ChatMessage, CONTENT_TYPES } from "@/core/im/chat-message";
import { chatsStore } from "@/core/im/chats-store";
import { lang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { getCurrentUser } from "@/core/profile";
import { CodedError, Codes } from "@/utils/coded-error";
import { canBeDrawn, getImageSize, type ImageSize } from "@/utils/image";
import { formatBytes } from "@/utils/string-helper";
import type { Target } from "./message-builders";
import {
  type SendResult,
  sendBroadcastChatMessage,
  sendChatMessage,
  sendInlineImageMessage,
} from "./send-message";

/** Smaller pictures are embedded in their message. */
const INLINE_SIZE = 10_240;

const warn = (text: string, options: MessagerOptions = {}): void => {
  showToast(text, { type: "warning", ...options });
};

const fail = (text: string): void => {
  showToast(text, { type: "danger" });
};

/** Shows an error if the file is too large for the server. */
function isRefused({ size }: FileData): boolean {
  if (checkUploadFileSize(size)) return false;
  const limit = formatBytes(getCurrentUser()?.uploadFileSize ?? 0);
  warn(lang.format("error.UPLOAD_FILE_IS_TOO_LARGE", limit), { autoHide: true });
  return true;
}

function createMessage(contentType: "image" | "file", { gid }: Target): ChatMessage {
  return new ChatMessage({ user: getCurrentUser()?.id, cgid: gid, contentType });
}

async function measure(file: FileData): Promise<ImageSize | undefined> {
  try {
    return await getImageSize(file.viewUrl ?? "");
  } catch (error) {
    fail(lang.error("CANNOT_HANDLE_IMAGE"));
    console.warn("Cannot get image size info", error);
    return undefined;
  }
}

/** Pasted content has no name, but the server requires one. */
function nameContent({ name, mimeType }: FileData): string {
  const [, extension = "bin"] = /\/([a-z\d]+)/i.exec(mimeType) ?? [];
  return name || `${Date.now()}.${extension}`;
}

/** Gives the file the gid of its message. */
function tieTo({ gid, cgid, senderId }: ChatMessage, file: FileData, size?: ImageSize): void {
  file.change({ gid, cgid, senderId: Number(senderId), name: nameContent(file), ...size });
}

/** Returns false if another account has logged in in the meantime. The file then isn't sent. */
async function upload(file: FileData, options: UploadFileOptions): Promise<boolean> {
  await uploadFile(file, options);
  // If the first account is logged in again, the picture was already restored in its draft.
  return filesStore.hasCacheItem(file.gid);
}

const wasCancelled = (error: unknown): boolean =>
  error instanceof CodedError && error.code === Codes.HTTP_ABORT;

/**
 * The user may be busy with something else, so the message doesn't block clicks. The chat still
 * shows the file.
 */
async function tellFailedUpload(error: unknown, { originFile }: FileData): Promise<void> {
  // The request for a file that was changed or removed fails as if there were no network.
  const problem = originFile instanceof File ? await findUnreadable([originFile]) : undefined;
  const text = problem ?? `${lang.string("file.uploadFailed")} (${lang.error(error)})`;
  showToast(text, { type: "danger", autoHide: true });
}

/**
 * Sends a picture. Rejects if the user can no longer send messages in the chat.
 *
 * @param before see `sendChatMessage`. The upload doesn't wait for it.
 */
export async function sendImageMessage(
  source: FileSource,
  chat: Target,
  onProgress?: OnFileProgress,
  before?: Promise<unknown>,
): SendResult {
  const file = FileData.create(source);
  if (file.size === 0) {
    warn(lang.error("UPLOAD_FILE_IS_ZERO_SIZE"));
    return undefined;
  }
  if (file.size < INLINE_SIZE) {
    await sendInlineImageMessage(file, chat, before);
    return undefined;
  }
  if (isRefused(file)) return undefined;
  const message = createMessage(CONTENT_TYPES.image, chat);
  const size = await measure(file);
  if (!size) return undefined;
  tieTo(message, file, size);
  message.imageContent = file;
  file.sendMethod = "sendImageMessage";
  try {
    if (!(await upload(file, { onProgress, copyCache: true }))) return undefined;
  } catch (error) {
    await tellFailedUpload(error, file);
    console.warn("Upload image file error", error, file.gid);
    return undefined;
  }
  message.updateImageContent({ ...file.plain() });
  message.cacheFilePath = file.cachePath ?? undefined;
  return sendChatMessage(message, chat, false, before);
}

/** Sends a file of any type. Errors are shown to the user. */
export async function sendFileMessage(
  source: FileSource,
  chat: Target,
  onProgress?: OnFileProgress,
): Promise<void> {
  const file = FileData.create(source);
  if (file.size === 0) {
    warn(lang.error("UPLOAD_FILE_IS_ZERO_SIZE"), { autoHide: true });
    return;
  }
  if (isRefused(file)) return;
  const message = createMessage(CONTENT_TYPES.file, chat);
  const size = canBeDrawn({ type: file.mimeType }) ? await measure(file) : undefined;
  tieTo(message, file, size);
  message.fileContent = file;
  file.sendMethod = "sendFileMessage";
  try {
    if (!(await upload(file, { onProgress }))) return;
  } catch (error) {
    if (!wasCancelled(error)) await tellFailedUpload(error, file);
    console.warn("Upload file error", error, file.gid);
    return;
  }
  message.updateFileContent({ ...file.plain() });
  // The user may have lost the permission to write in the chat during the upload.
  sendChatMessage(message, chat).catch((error: Error) => fail(error.message));
}

type TransferNotices = typeof FILE_BROAD_MESSAGE_TYPES;

/** Status message about a file that is transferred directly between two clients. */
export interface FileBroadcast {
  readonly type: TransferNotices[keyof TransferNotices];
  readonly chat: Chat | string;
  readonly fileName: string;
  readonly fileSize: number;
  /** Id of the transfer. Only set once the file is saved on this computer. */
  readonly gid?: string;
  /** Sender of a file whose transfer has failed. */
  readonly sender?: number;
}

/** Returns the text as a code span, with a delimiter that the text doesn't contain. */
function toCodeSpan(text: string): string {
  const longest = Math.max(0, ...Array.from(text.matchAll(/`+/g), ([run]) => run.length));
  const fence = "`".repeat(longest + 1);
  return longest > 0 ? `${fence} ${text} ${fence}` : `${fence}${text}${fence}`;
}

const escapeMarkdown = (text: string): string => text.replace(/[!-/:-@[-`{-~]/g, "\\$&");

/** The parser doesn't find the end of a link whose code span contains the delimiter of code. */
const toLink = (text: string, url: string): string =>
  `[${text.includes("`") ? escapeMarkdown(text) : toCodeSpan(text)}](${url})`;

const mention = (name: string | undefined, id: number | undefined): string =>
  `[@${name ?? ""}](@#${id ?? 0})`;

const noticeNames = new Map(
  Object.entries(FILE_BROAD_MESSAGE_TYPES).map(([name, type]) => [type, name]),
);

function describeTransfer({ type, fileName, fileSize, gid, sender }: FileBroadcast): string | null {
  const name = noticeNames.get(type);
  if (!name) return null;
  const user = getCurrentUser();
  const description = `${fileName.replace(/\s+/g, " ")}(${formatBytes(fileSize)})`;
  const file = toCodeSpan(description);
  const key = `chat.message.notification.file.${name}` as const;
  if (type === "reciveDone") {
    return lang.format(key, gid ? toLink(description, `krt://showFileInExplorer/${gid}`) : file);
  }
  if (type === "exception") {
    const member = sender === undefined ? undefined : membersStore.getMember(sender);
    return lang.format(key, file, mention(member?.realname, sender));
  }
  return lang.format(key, mention(user?.realname, user?.id), file);
}

export async function sendFileBroadcastChatMessage(broadcast: FileBroadcast): SendResult {
  const { chat: target } = broadcast;
  const chat = typeof target === "string" ? chatsStore.getChat(target) : target;
  const text = describeTransfer(broadcast);
  return chat && text ? sendBroadcastChatMessage(text, chat) : undefined;
}
