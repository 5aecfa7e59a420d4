/** Files that go from one client to another: what both sides know of them, and how they are offered. */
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

/** What the chat is told of a transfer. */
export const FILE_BROAD_MESSAGE_TYPES = {
  readyToReceive: "readToReceive",
  cancelSend: "cancelSend",
  terminalSend: "terminalSend",
  rejctReceive: "rejctReceive",
  cancelReceive: "cancelReceive",
  reciveDone: "reciveDone",
  exception: "exception",
} as const;

/** What one client tells the other of a file. */
export interface OfferedFile {
  /** Also the label of the file's data channel. */
  readonly id: string;
  readonly name: string;
  readonly size: number;
  readonly sender: number;
  readonly receiver: number;
  readonly status: keyof typeof RTC_FILE_STATUS;
}

/** One object for each file, shared by the registries, the connections and the views. */
export interface RTCTransferFile extends Omit<OfferedFile, "status"> {
  status: OfferedFile["status"];
  /** Only where it is sent. */
  readonly originFile?: File;
  /** Only where it is received, once the user has chosen a place. */
  savedPath?: string;
}

/** By their ids, in the order in which they were offered. */
export type TransferFiles = Map<string, RTCTransferFile>;

/** The part of a file that may leave this machine. */
export const toOffer = ({
  id,
  name,
  size,
  sender,
  receiver,
  status,
}: RTCTransferFile): OfferedFile => ({ id, name, size, sender, receiver, status });

const UUID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;
/** No disk has longer names. */
const MAX_NAME_LENGTH = 255;

/** The files of an offer. What else the sender's records say, such as a path, is ignored. */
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
