/**
 * Handles files that the user drops on a chat or pastes into its send box. Pictures are inserted
 * into the box. Other files are uploaded or transferred directly between the clients after a
 * confirmation.
 */
import { showToast } from "@/components/messager";
import { executeCommand } from "@/core/commander";
import { dialogs } from "@/core/dialogs";
import { FileData } from "@/core/files/file-data";
import { checkUploadFileSize } from "@/core/files/files-network";
import type { Chat } from "@/core/im/chat";
import { getActiveChatGid } from "@/core/im/chat-active-state";
import { isOne2OneChatOnline } from "@/core/im/chat-helper";
import { chatsStore } from "@/core/im/chats-store";
import { sendFileMessage } from "@/core/im/im-server/file-messages";
import { sendContentToChat } from "@/core/im/send-box-bridge";
import { lang } from "@/core/lang";
import { getLocalConfig, removeLocalConfig } from "@/core/local-config";
import { getAllUserConfig, getCurrentUser, isCurrentUser } from "@/core/profile";
import platform from "@/platform";
import { canBeDrawn } from "@/utils/image";
import { formatBytes } from "@/utils/string-helper";

/** Set by the confirmation dialog while it is open. */
const CHOSE_P2P = "sendCurrentFilesByP2p";

interface SortedFiles {
  readonly within: readonly File[];
  readonly tooLarge: readonly File[];
  readonly isOnlyImages: boolean;
  readonly hasUntyped: boolean;
  readonly hasEmpty: boolean;
}

/** Some chat programs copy a picture twice: as a file and as data. */
function dropTwin(files: readonly File[]): readonly File[] {
  const isTwin =
    platform.env.isWindowsOS &&
    files.length === 2 &&
    files.every(canBeDrawn) &&
    files.some(({ path }) => !path);
  return isTwin ? files.slice(0, 1) : files;
}

function sortFiles(files: readonly File[]): SortedFiles {
  const withContent = files.filter(({ size }) => size > 0);
  const empty = files.filter(({ size }) => size <= 0);
  return {
    within: withContent.filter(({ size }) => checkUploadFileSize(size)),
    tooLarge: withContent.filter(({ size }) => !checkUploadFileSize(size)),
    isOnlyImages: files.every(canBeDrawn),
    // Folders look like empty files without a type.
    hasUntyped: empty.some(({ type }) => type === ""),
    hasEmpty: empty.some(({ type }) => type !== ""),
  };
}

function warn({ hasUntyped, hasEmpty }: SortedFiles, hasTooLarge: boolean): void {
  const limit = formatBytes(getCurrentUser()?.uploadFileSize ?? 0);
  const texts = [
    hasUntyped && lang.error("UPLOAD_FILE_IS_TYPE_ERROR"),
    hasEmpty && lang.error("UPLOAD_FILE_IS_ZERO_SIZE"),
    hasTooLarge && lang.format("error.UPLOAD_FILE_IS_TOO_LARGE", limit),
  ];
  for (const text of texts) if (text) showToast(text, { type: "warning" });
}

const upload = (files: readonly File[], chat: Chat): void => {
  for (const file of files) void sendFileMessage(file, chat);
};

const toRecords = (files: readonly File[]): FileData[] =>
  files.map((file) => FileData.create(file));

async function askHowToSend(
  { within, tooLarge }: SortedFiles,
  options: { readonly isMe: boolean; readonly useP2p: boolean },
): Promise<boolean> {
  const { identify } = getCurrentUser() ?? {};
  const isConfirmed = await dialogs.showConfirmSendModeDialog(
    toRecords([...within, ...tooLarge]),
    options,
  );
  // The dialog remains open after a logout, and another account can have chats with the same gid.
  return isConfirmed && getCurrentUser()?.identify === identify;
}

/** Returns false if the user has cancelled. */
async function sendToPerson(files: SortedFiles, chat: Chat): Promise<boolean> {
  const { within, tooLarge } = files;
  const isMe = isCurrentUser(chat.theOtherMemberID);
  // The program may have been closed while an earlier dialog was open.
  removeLocalConfig(CHOSE_P2P);
  const isConfirmed = await askHowToSend(files, { isMe, useP2p: true });
  const choseP2p = Boolean(getLocalConfig(CHOSE_P2P));
  removeLocalConfig(CHOSE_P2P);
  if (!isConfirmed) return false;
  if (choseP2p) {
    dialogs.sendFilesByRTC([...within, ...tooLarge], chat);
    return true;
  }
  upload(within, chat);
  if (tooLarge.length === 0) return true;
  if (isMe) {
    // Shows the error about the file's size.
    upload(tooLarge.slice(0, 1), chat);
    return true;
  }
  const isAgreed =
    getAllUserConfig()?.get("ui.chat.sendBigFileOnline") ||
    (await executeCommand("showConfirmSendFilesDialog", toRecords(tooLarge), true)) === true;
  if (isAgreed) dialogs.sendFilesByRTC(tooLarge, chat);
  return isAgreed;
}

/** Resolves when the transfers have started. Each shows its own errors. */
export async function sendFilesToChat(
  given: readonly File[] | null | undefined,
  gid: string | null = getActiveChatGid(),
): Promise<void> {
  const chat = gid ? chatsStore.getChat(gid) : undefined;
  if (!given || given.length === 0 || !chat) return;
  const files = sortFiles(dropTwin(given));
  const { within, tooLarge, isOnlyImages } = files;
  const mustAsk = !isOnlyImages && within.length + tooLarge.length > 0;
  if (mustAsk && chat.isOne2One && isOne2OneChatOnline(chat)) {
    if (await sendToPerson(files, chat)) warn(files, false);
    return;
  }
  if (isOnlyImages) {
    for (const file of within) sendContentToChat(file, { type: "image", cgid: chat.gid });
  } else if (mustAsk) {
    if (!(await askHowToSend(files, { isMe: false, useP2p: false }))) return;
    upload(within, chat);
  }
  warn(files, tooLarge.length > 0);
}
