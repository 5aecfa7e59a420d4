/**
 * Data of files that are transferred directly between clients, and the format in which they are
 * offered.
 */
import { isRecord } from "@/utils/is-record";

export const RTC_FILE_STATUS = {
  pending: "pending",
  refused: "refused",
  accepted: "accepted",
} as const;

export const RTC_TRANSFER_EVENT = {
  sendFilesRequest: "send-files-request",
  sendFilesCancel: "send-files-cancel",
  receiveFilesCancel: "receive-files-cancel",
  receiveFilesConfirm: "receive-files-confirm",
} as const;

/** Types of status messages in the chat. */
export const FILE_BROAD_MESSAGE_TYPES = {
  readyToReceive: "readToReceive",
  cancelSend: "cancelSend",
  terminalSend: "terminalSend",
  rejctReceive: "rejctReceive",
  cancelReceive: "cancelReceive",
  reciveDone: "reciveDone",
  exception: "exception",
} as const;

/** Data of a file that is sent to the other client. */
export interface OfferedFile {
  /** Also used as the label of the file's data channel. */
  readonly id: string;
  readonly name: string;
  readonly size: number;
  readonly sender: number;
  readonly receiver: number;
  readonly status: keyof typeof RTC_FILE_STATUS;
}

/** Each file has one object, which is shared by the managers, connections and views. */
export interface RTCTransferFile extends Omit<OfferedFile, "status"> {
  status: OfferedFile["status"];
  /** Only set on the sender's side. */
  readonly originFile?: File;
  /** Only set on the receiver's side, after the user has chosen a path. */
  savedPath?: string;
}

/** Files by id, in the order in which they were offered. */
export type TransferFiles = Map<string, RTCTransferFile>;

/** Returns the fields of a file that are sent to the other client. */
export const toOffer = ({
  id,
  name,
  size,
  sender,
  receiver,
  status,
}: RTCTransferFile): OfferedFile => ({ id, name, size, sender, receiver, status });

const UUID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;
/** Maximum length of a file name on common file systems. */
const MAX_NAME_LENGTH = 255;

/**
 * Reads the files of an offer. Other fields, such as a path, are ignored because the sender isn't
 * trusted.
 */
export function readOffer(
  pairs: unknown,
  people: Pick<OfferedFile, "sender" | "receiver">,
): TransferFiles {
  const records = (Array.isArray(pairs) ? pairs : []).map((pair: unknown) => Object(pair)[1]);
  const files: TransferFiles = new Map();
  for (const record of records) {
    if (!isRecord(record)) continue;
    const { id, name, size } = record;
    if (typeof id !== "string" || !UUID.test(id)) continue;
    if (typeof name !== "string" || name === "" || name.length > MAX_NAME_LENGTH) continue;
    if (typeof size !== "number" || !Number.isSafeInteger(size) || size < 0) continue;
    files.set(id, { id, name, size, ...people, status: RTC_FILE_STATUS.pending });
  }
  return files;
}
