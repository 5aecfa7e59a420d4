/**
 * Offers files to the other member of a one-to-one chat, and handles the signals between the two
 * clients.
 */
import { showToast } from "@/components/messager";
import { asStop, type Stop } from "@/core/events";
import { dropReceivingFile, endTransfers, loseReceivingFiles } from "@/core/files/file-rtc-actions";
import { fileRTCReceiveManager, fileRTCSendManager } from "@/core/files/file-rtc-managers";
import {
  FILE_BROAD_MESSAGE_TYPES,
  RTC_FILE_STATUS,
  RTC_TRANSFER_EVENT,
  type RTCTransferFile,
  readOffer,
  toOffer,
} from "@/core/files/file-rtc-model";
import { FileRTCReceiver } from "@/core/files/file-rtc-receiver";
import { FileRTCSender } from "@/core/files/file-rtc-sender";
import { postTransferNotice, sendTransferSignal } from "@/core/files/file-rtc-signals";
import { setP2pFilePath } from "@/core/files/files-store";
import { findUnreadable } from "@/core/files/find-unreadable";
import type { Chat } from "@/core/im/chat";
import { getOne2OneMemberID, isOne2OneChatOnline } from "@/core/im/chat-helper";
import { lang } from "@/core/lang";
import { getCurrentUser, getCurrentUserID, onSwapUser } from "@/core/profile";
import { type SocketHandler, socket } from "@/core/server/app-socket";
import platform from "@/platform";
import { isRecord } from "@/utils/is-record";

const hasTransfer = (cgid: string): boolean =>
  Boolean(
    fileRTCSendManager.getSendingFiles(cgid) ?? fileRTCReceiveManager.getReceivingFiles(cgid),
  );

/** Returns the reason why files can't be offered now, or undefined if they can. */
function findObstacle(chat: Chat): string | undefined {
  if (hasTransfer(chat.gid)) return lang.string("file.upload.p2p.exitHint.sendingFileOnlyOne");
  if (!chat.isOne2One || chat.isPrivate) return lang.string("error.suggestion.RTC_ONLY_ONE2ONE");
  if (isOne2OneChatOnline(chat)) return undefined;
  return lang.string("chat.sendbox.toolbar.file.online.offlinewarning");
}

const toTransferFile = (originFile: File, sender: number, receiver: number): RTCTransferFile => ({
  id: crypto.randomUUID(),
  name: originFile.name,
  size: originFile.size,
  sender,
  receiver,
  status: RTC_FILE_STATUS.pending,
  originFile,
});

/** Offers files. They are sent when the other member accepts them. */
export async function sendFilesByRTC(files: readonly File[], chat: Chat): Promise<void> {
  const { gid, theOtherMemberID } = chat;
  const user = getCurrentUser();
  const obstacle = findObstacle(chat) ?? (await findUnreadable(files)) ?? findObstacle(chat);
  // Reading can take long enough for another account to log in.
  if (!user || getCurrentUser() !== user) return;
  if (obstacle) {
    showToast(obstacle, { type: "warning", autoHide: !chat.isOne2One });
    return;
  }
  const offered = files.map((file) => toTransferFile(file, user.id, theOtherMemberID));
  try {
    await sendTransferSignal(gid, theOtherMemberID, {
      type: RTC_TRANSFER_EVENT.sendFilesRequest,
      files: offered.map((file) => [file.id, toOffer(file)] as const),
    });
  } catch (error) {
    showToast(lang.error(error), { type: "danger", autoHide: true });
    return;
  }
  fileRTCSendManager.setSendingFiles(gid, new Map(offered.map((file) => [file.id, file])));
  for (const file of offered) {
    postTransferNotice(gid, FILE_BROAD_MESSAGE_TYPES.readyToReceive, file);
    const path = file.originFile?.path;
    if (path) setP2pFilePath(file.id, path).catch(console.warn);
  }
}

interface Sender {
  readonly cgid: string;
  /** The other member of the chat. */
  readonly member: number;
}

type SignalHandler = (signal: Record<string, unknown>, sender: Sender) => unknown;

const idOf = ({ file }: Record<string, unknown>): string => (isRecord(file) ? String(file.id) : "");

/** A new offer replaces the previous one. */
const takeOffer: SignalHandler = ({ files }, { cgid, member }) => {
  const earlier = [...(fileRTCReceiveManager.getReceivingFiles(cgid)?.values() ?? [])];
  loseReceivingFiles(
    cgid,
    earlier.filter(({ status }) => status === RTC_FILE_STATUS.accepted),
  );
  fileRTCReceiveManager.removeRTCReceiver(cgid);
  const people = { sender: member, receiver: getCurrentUserID() ?? 0 };
  fileRTCReceiveManager.setReceivingFiles(cgid, readOffer(files, people));
};

/**
 * Only files that are still on offer can be accepted, because the offer may have been cancelled at
 * the same time.
 */
const takeDecision: SignalHandler = (signal, { cgid, member }) => {
  const id = idOf(signal);
  if (fileRTCSendManager.getSendingFile(cgid, id)?.status !== RTC_FILE_STATUS.pending) return;
  const { status } = Object(signal.file);
  if (status === RTC_FILE_STATUS.refused) fileRTCSendManager.removeSendingFile(cgid, id);
  if (status !== RTC_FILE_STATUS.accepted) return;
  fileRTCSendManager.acceptSendingFile(cgid, id);
  let sender = fileRTCSendManager.getRTCSender(cgid);
  if (!sender) {
    sender = new FileRTCSender(cgid, member);
    fileRTCSendManager.storeRTCSender(cgid, sender);
    void sender.createPeerConnection();
  }
  void sender.sendFile(id);
};

/**
 * Only replies after the user has accepted a file, because the reply reveals this client's address.
 */
const takeConnection: SignalHandler = ({ sdp }, { cgid, member }) => {
  if (!fileRTCReceiveManager.hasAcceptedFile(cgid)) {
    // Another device of the user has accepted the files.
    fileRTCReceiveManager.removeRTCReceiver(cgid);
    return;
  }
  const receiver = new FileRTCReceiver(cgid, member);
  fileRTCReceiveManager.storeRTCReceiver(cgid, receiver);
  void receiver.onGetOffer({ type: "offer", sdp: String(sdp) });
};

function findSender(cgid: string): FileRTCSender {
  const sender = fileRTCSendManager.getRTCSender(cgid);
  if (!sender) throw new Error("can't find RTC initiator.");
  return sender;
}

function findReceiver(cgid: string): FileRTCReceiver {
  const receiver = fileRTCReceiveManager.getRTCReceiver(cgid);
  if (!receiver) throw new Error("can't find RTC responder.");
  return receiver;
}

const takeCandidate: SignalHandler = ({ label, id, candidate, from }, { cgid }) => {
  if (from !== "initiator" && from !== "responder") return;
  const peer = from === "initiator" ? findReceiver(cgid) : findSender(cgid);
  void peer.onGetCandidate({
    candidate: String(candidate),
    sdpMLineIndex: typeof label === "number" ? label : null,
    sdpMid: typeof id === "string" ? id : null,
  });
};

const signalHandlers = new Map<unknown, SignalHandler>([
  [RTC_TRANSFER_EVENT.sendFilesRequest, takeOffer],
  [RTC_TRANSFER_EVENT.sendFilesCancel, (signal, { cgid }) => dropReceivingFile(cgid, idOf(signal))],
  [
    RTC_TRANSFER_EVENT.receiveFilesCancel,
    (signal, { cgid }) => fileRTCSendManager.removeSendingFile(cgid, idOf(signal)),
  ],
  [RTC_TRANSFER_EVENT.receiveFilesConfirm, takeDecision],
  ["offer", takeConnection],
  [
    "answer",
    ({ sdp }, { cgid }) => findSender(cgid).onGetAnswer({ type: "answer", sdp: String(sdp) }),
  ],
  ["candidate", takeCandidate],
]);

/**
 * Only accepts signals from the other member of the chat. The chat doesn't have to exist here yet.
 */
export const handleDataTransfer: SocketHandler<void> = ({ isSuccess, data }) => {
  if (!isSuccess || !isRecord(data)) return;
  const cgid = String(data.cgid);
  const member = getOne2OneMemberID(cgid);
  if (member === undefined || data.userID !== member) return;
  const signal: unknown = JSON.parse(String(data.data));
  if (isRecord(signal)) signalHandlers.get(signal.type)?.(signal, { cgid, member });
};

/**
 * Transfers continue while the chat server is disconnected, but end when another account logs in.
 */
export function startFileTransfers(): Stop {
  platform.call("ui.setWindowCloseCheck", endTransfers);
  return asStop(
    () => platform.call("ui.setWindowCloseCheck"),
    socket.setHandlers({ dataTransfer: handleDataTransfer }),
    onSwapUser((_user, isOther) => {
      if (!isOther) return;
      fileRTCSendManager.reset();
      fileRTCReceiveManager.reset();
    }),
  );
}
