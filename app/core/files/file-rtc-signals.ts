/**
 * Signals between two clients about their files, which are sent over the chat server, and status
 * messages in the chat.
 */
import { executeCommand } from "@/core/commander";
import { getCurrentUser, getCurrentUserID } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import type {
  FILE_BROAD_MESSAGE_TYPES,
  OfferedFile,
  RTC_TRANSFER_EVENT,
  RTCTransferFile,
} from "./file-rtc-model";

type Events = typeof RTC_TRANSFER_EVENT;

/** The initiator sends the files. The responder receives them. */
export type TransferRole = "initiator" | "responder";

export interface CandidateSignal {
  readonly type: "candidate";
  readonly label: number | null;
  readonly id: string | null;
  readonly candidate: string;
  readonly from: TransferRole;
}

export type TransferSignal =
  | {
      readonly type: Events["sendFilesRequest"];
      readonly files: readonly (readonly [id: string, file: OfferedFile])[];
    }
  | {
      readonly type: Exclude<Events[keyof Events], "send-files-request">;
      readonly file: OfferedFile;
    }
  | RTCSessionDescriptionInit
  | CandidateSignal;

declare module "@/core/server/server-methods" {
  interface ServerMethods {
    /** Requires an object with named parameters instead of a list. */
    dataTransfer: (fields: { params: object }) => void;
  }
}

/** Resolves when the signal was sent. Rejects without a connection to the server. */
export async function sendTransferSignal(
  cgid: string,
  user: number,
  signal: TransferSignal,
): Promise<void> {
  const params = { cgid, user, data: JSON.stringify(signal), userID: getCurrentUserID() };
  await socket.send({ method: "dataTransfer", requestData: { params } });
}

type NoticeKind = keyof typeof FILE_BROAD_MESSAGE_TYPES;

let lastNotice: Promise<unknown> = Promise.resolve();

/**
 * Posts a status message to the chat, which both members see. Each waits for the previous one,
 * because thousands of messages at once would block the window.
 */
export function postTransferNotice(
  chat: string,
  type: (typeof FILE_BROAD_MESSAGE_TYPES)[NoticeKind],
  { id, name: fileName, size: fileSize, sender }: RTCTransferFile,
): void {
  const about = { type, chat, fileName, fileSize, sender };
  const notice = type === "reciveDone" ? { ...about, gid: id } : about;
  const { identify } = getCurrentUser() ?? {};
  const post = async (): Promise<void> => {
    // Another account can have a chat with the same gid.
    if (getCurrentUser()?.identify !== identify) return;
    await executeCommand("sendFileBroadcastChatMessage", notice);
  };
  lastNotice = lastNotice.then(post).catch((error: unknown) => {
    console.warn("The status message of a file transfer could not be sent.", error);
  });
}
