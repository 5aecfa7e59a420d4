/** What people do with files that go from client to client: accept, refuse and cancel them. */
import { showMessager } from "@/components/messager";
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

const tellFailure = (error: unknown): void => {
  showMessager(lang.error(error), { type: "danger", autoHide: true });
};

/** Tells the other member; without a connection to the server they notice by themselves. */
function tellOther(
  cgid: string,
  member: number,
  type: "send-files-cancel" | "receive-files-cancel",
  file: RTCTransferFile,
): void {
  sendTransferSignal(cgid, member, { type, file: toOffer(file) }).catch((error: unknown) =>
    console.warn("The other member was not told that a file was cancelled.", error),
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

/** Removes a file that somebody has cancelled, with what was saved of it. */
export function dropReceivingFile(cgid: string, id: string): void {
  fileRTCReceiveManager.getRTCReceiver(cgid)?.clearReceivedFile(id);
  fileRTCReceiveManager.removeReceivingFile(cgid, id);
}

/** Gives up files that can't come any more. What was saved of them stays. */
export function loseReceivingFiles(cgid: string, files: readonly RTCTransferFile[]): void {
  for (const file of files) {
    fileRTCReceiveManager.removeReceivingFile(cgid, file.id);
    postTransferNotice(cgid, FILE_BROAD_MESSAGE_TYPES.exception, file);
  }
}

/** Both the file and its draft count, in any spelling that one disk or another takes for the same. */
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
    showMessager(lang.string("file.rtc.pathTaken"), { type: "warning", autoHide: true });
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

/** The sender may be gone, or another device of the user may have taken the file. */
function expectChannel(cgid: string, file: RTCTransferFile): void {
  setTimeout(() => {
    const receiver = fileRTCReceiveManager.getRTCReceiver(cgid);
    const files = [...(fileRTCReceiveManager.getReceivingFiles(cgid)?.values() ?? [])];
    if (!files.includes(file) || receiver?.hasBegun(file.id)) return;
    loseReceivingFiles(cgid, receiver && !receiver.hasOpened ? files : [file]);
  }, OPENING_TIME);
}

/** Files whose dialog is open. */
const asked = new Set<RTCTransferFile>();

/** Asks where to save a file, and tells its sender to begin. */
export async function acceptOffer(cgid: string, file: RTCTransferFile): Promise<void> {
  if (asked.has(file)) return;
  asked.add(file);
  try {
    const path = await choosePath(file);
    // Its sender may have cancelled it meanwhile.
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

/** Asks whether the running transfers may end, and ends them. False keeps them. */
export async function endTransfers(): Promise<boolean> {
  const peers = [
    ...fileRTCSendManager.getRTCAllSender(),
    ...fileRTCReceiveManager.getRTCAllReceiver(),
  ];
  if (peers.length === 0) return true;
  // The tray's menu also ends a hidden window.
  await platform.call("ui.showAndFocusWindow");
  if ((await executeCommand("showConfirmCloseWithP2p")) !== true) return false;
  fileRTCSendManager.clearRTCSender();
  fileRTCReceiveManager.clearRTCReceiver();
  return true;
}
