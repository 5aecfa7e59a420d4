/**
 * User actions for files that are transferred directly between clients: accepting, refusing and
 * cancelling them.
 */
import { showToast } from "@/components/messager";
import { executeCommand } from "@/core/commander";
import { lang } from "@/core/lang";
import platform from "@/platform";
import { OPENING_TIME } from "./file-rtc-base";
import { fileRTCReceiveManager, fileRTCSendManager } from "./file-rtc-managers";
import {
  FILE_BROAD_MESSAGE_TYPES,
  RTC_FILE_STATUS,
  RTC_TRANSFER_EVENT,
  type RTCTransferFile,
  toOffer,
} from "./file-rtc-model";
import { postTransferNotice, sendTransferSignal } from "./file-rtc-signals";
import { isUploadingFiles } from "./files-network";

const tellFailure = (error: unknown): void => {
  showToast(lang.error(error), { type: "danger", autoHide: true });
};

/**
 * Notifies the other client. Without a server connection, that client notices the end by itself.
 */
function tellOther(
  cgid: string,
  member: number,
  type: "send-files-cancel" | "receive-files-cancel",
  file: RTCTransferFile,
): void {
  sendTransferSignal(cgid, member, { type, file: toOffer(file) }).catch((error: unknown) =>
    console.warn("The other client could not be notified of a cancelled file.", error),
  );
}

export function cancelSending(cgid: string, file: RTCTransferFile): void {
  tellOther(cgid, file.receiver, RTC_TRANSFER_EVENT.sendFilesCancel, file);
  fileRTCSendManager.removeSendingFile(cgid, file.id);
  postTransferNotice(cgid, FILE_BROAD_MESSAGE_TYPES.cancelSend, file);
}

export function cancelReceiving(cgid: string, file: RTCTransferFile): void {
  tellOther(cgid, file.sender, RTC_TRANSFER_EVENT.receiveFilesCancel, file);
  dropReceivingFile(cgid, file.id);
  postTransferNotice(cgid, FILE_BROAD_MESSAGE_TYPES.cancelReceive, file);
}

/** Removes a cancelled file, including the part that was already saved. */
export function dropReceivingFile(cgid: string, id: string): void {
  fileRTCReceiveManager.getRTCReceiver(cgid)?.clearReceivedFile(id);
  fileRTCReceiveManager.removeReceivingFile(cgid, id);
}

/**
 * Removes files that can't be received any more. Keeps the parts that were already saved. Only
 * accepted files get a status message, because the other client can offer any number of files.
 */
export function loseReceivingFiles(cgid: string, files: readonly RTCTransferFile[]): void {
  for (const file of files) {
    fileRTCReceiveManager.removeReceivingFile(cgid, file.id);
    if (file.status === RTC_FILE_STATUS.accepted) {
      postTransferNotice(cgid, FILE_BROAD_MESSAGE_TYPES.exception, file);
    }
  }
}

/**
 * Returns the paths of a file and its temporary file in lower case, because some file systems
 * ignore case.
 */
const placesOf = (path: string): string[] => [path, `${path}.tmp`].map((one) => one.toLowerCase());

function isTaken(path: string): boolean {
  const places = placesOf(path);
  return fileRTCReceiveManager
    .getAllFiles()
    .some(({ savedPath }) => savedPath && placesOf(savedPath).some((one) => places.includes(one)));
}

async function choosePath({ name }: RTCTransferFile): Promise<string | null> {
  for (;;) {
    const path = await platform.call("dialog.showSaveDialog", { filename: name });
    if (!path || !isTaken(path)) return path;
    showToast(lang.string("file.rtc.pathTaken"), { type: "warning", autoHide: true });
  }
}

async function decide(
  cgid: string,
  file: RTCTransferFile,
  status: "accepted" | "refused",
): Promise<void> {
  await sendTransferSignal(cgid, file.sender, {
    type: RTC_TRANSFER_EVENT.receiveFilesConfirm,
    file: { ...toOffer(file), status },
  });
}

/**
 * Gives up a file if its channel isn't opened in time. The sender may be offline, or another device
 * of the user may have accepted the file.
 */
function expectChannel(cgid: string, file: RTCTransferFile): void {
  setTimeout(() => {
    const receiver = fileRTCReceiveManager.getRTCReceiver(cgid);
    const files = [...(fileRTCReceiveManager.getReceivingFiles(cgid)?.values() ?? [])];
    if (!files.includes(file) || receiver?.hasBegun(file.id)) return;
    loseReceivingFiles(cgid, receiver && !receiver.hasOpened ? files : [file]);
  }, OPENING_TIME);
}

/** Files whose save dialog is open. */
const asked = new Set<RTCTransferFile>();

/** Asks where to save a file, and accepts it. */
export async function acceptOffer(cgid: string, file: RTCTransferFile): Promise<void> {
  if (asked.has(file)) return;
  asked.add(file);
  try {
    const path = await choosePath(file);
    // The sender may have cancelled the file in the meantime.
    if (!path || fileRTCReceiveManager.getReceivingFile(cgid, file.id) !== file) return;
    await decide(cgid, file, RTC_FILE_STATUS.accepted);
    file.savedPath = path;
    fileRTCReceiveManager.acceptReceivingFile(cgid, file.id);
    expectChannel(cgid, file);
  } catch (error) {
    tellFailure(error);
  } finally {
    asked.delete(file);
  }
}

export async function refuseOffer(cgid: string, file: RTCTransferFile): Promise<void> {
  try {
    await decide(cgid, file, RTC_FILE_STATUS.refused);
    fileRTCReceiveManager.removeReceivingFile(cgid, file.id);
    postTransferNotice(cgid, FILE_BROAD_MESSAGE_TYPES.rejctReceive, file);
  } catch (error) {
    tellFailure(error);
  }
}

/**
 * Asks for confirmation if files are being sent or received, and ends direct transfers. Returns
 * false if the user wants to keep them.
 */
export async function endTransfers(): Promise<boolean> {
  const peers = [
    ...fileRTCSendManager.getRTCAllSender(),
    ...fileRTCReceiveManager.getRTCAllReceiver(),
  ];
  if (peers.length === 0 && !isUploadingFiles()) return true;
  // The window may be hidden when the application is closed from the tray menu.
  await platform.call("ui.showAndFocusWindow");
  if ((await executeCommand("showConfirmCloseWithP2p")) !== true) return false;
  fileRTCSendManager.clearRTCSender();
  fileRTCReceiveManager.clearRTCReceiver();
  return true;
}
