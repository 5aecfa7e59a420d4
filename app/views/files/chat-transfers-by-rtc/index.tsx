/** Direct file transfers in a chat. Each list renders only its own rows. */
import { useEffect, useState } from "react";
import Button from "@/components/button";
import {
  type FailedFile,
  fileRTCReceiveManager,
  fileRTCSendManager,
} from "@/core/files/file-rtc-managers";
import type { RTCTransferFile } from "@/core/files/file-rtc-model";
import { chatsStore } from "@/core/im/chats-store";
import { sendFilesByRTC } from "@/core/im/file-transfers";
import { formatBytes } from "@/utils/string-helper";
import ScrolledRows from "@/views/common/scrolled-rows";
import useLang from "@/views/common/use-lang";
import { RTCReceivingFileItem } from "./rtc-receiving-file-item";
import { RTCSendingFileItem } from "./rtc-sending-file-item";
import { TransferItem } from "./transfer-item";
import { useRTCReceiver, useRTCSender } from "./use-rtc-peers";

export interface ChatTransfersByRTCProps {
  cgid: string;
}

/** More rows than fit above the send box. */
const FIRST = 20;

/** Files whose transfer has failed. */
export function ChatTransfersByRTCFailed({ cgid }: ChatTransfersByRTCProps) {
  const [lang] = useLang();
  const [files, setFiles] = useState<readonly FailedFile[]>([]);
  useEffect(() => {
    // The list starts empty and is filled only through this listener, unlike the two lists below,
    // which also read the current files. The manager is given only the chat ID for removal, so the
    // cleanup has to use the same `cgid` that was registered. React runs it before the effect
    // subscribes for another chat.
    fileRTCSendManager.setSendFailedFilesListener(cgid, setFiles);
    return () => fileRTCSendManager.delSendFailedFilesListener(cgid);
  }, [cgid]);
  // Sends the original file again as a new offer and removes the failed entry without waiting for
  // the result. An error while sending is therefore only logged here, and the old row does not
  // come back through this function.
  const offerAgain = ({ id, originFile }: FailedFile): void => {
    const chat = chatsStore.getChat(cgid);
    if (chat) sendFilesByRTC([originFile], chat).catch(console.error);
    fileRTCSendManager.delSendFailedFile(cgid, id);
  };
  const drawRow = (file: FailedFile) => (
    <TransferItem
      key={file.id}
      file={file}
      infos={
        <>
          <span>{formatBytes(file.size)}</span>
          <span className="text-danger">{lang.string("file.uploadFailed")}</span>
        </>
      }
    >
      <Button
        className="small btn-icon"
        icon="mdi-reload"
        title={lang.string("file.reupload")}
        aria-label={`${lang.string("file.reupload")}: ${file.name}`}
        onClick={() => offerAgain(file)}
      />
      <Button
        className="small btn-icon"
        icon="mdi-close-circle"
        title={lang.string("file.abort")}
        aria-label={`${lang.string("file.abort")}: ${file.name}`}
        onClick={() => fileRTCSendManager.delSendFailedFile(cgid, file.id)}
      />
    </TransferItem>
  );
  return <ScrolledRows items={files} itemRender={drawRow} first={FIRST} />;
}

/** Files that the user offers or sends. */
export function ChatTransfersByRTCInitiator({ cgid }: ChatTransfersByRTCProps) {
  // Looked up once for the whole list, so the rows share one subscription to the channel's status.
  // It is undefined while there is no connection, and the rows are drawn anyway.
  const sender = useRTCSender(cgid);
  const [files, setFiles] = useState<readonly RTCTransferFile[]>([]);
  useEffect(() => {
    // Shows the transfers that were already running when the list is mounted, because the listener
    // is only added afterwards. A chat without any transfers has no collection, which gives an
    // empty list. Both steps run in the same synchronous effect, so no change can slip in between
    // them.
    setFiles([...(fileRTCSendManager.getSendingFiles(cgid)?.values() ?? [])]);
    fileRTCSendManager.addSendingFilesListener(cgid, setFiles);
    return () => fileRTCSendManager.removeSendingFilesListener(cgid);
  }, [cgid]);
  // The file ID as key keeps the progress state of a row with its file when other files are added
  // or removed.
  const drawRow = (file: RTCTransferFile) => (
    <RTCSendingFileItem key={file.id} cgid={cgid} file={file} sender={sender} />
  );
  return <ScrolledRows items={files} itemRender={drawRow} first={FIRST} />;
}

/** Files that the user is offered or receives. */
export function ChatTransfersByRTCResponder({ cgid }: ChatTransfersByRTCProps) {
  const receiver = useRTCReceiver(cgid);
  const [files, setFiles] = useState<readonly RTCTransferFile[]>([]);
  useEffect(() => {
    // Copies the values into a new array, so the state doesn't hold the manager's own collection.
    // As in the list of sent files, this covers offers that arrived before the list was mounted.
    setFiles([...(fileRTCReceiveManager.getReceivingFiles(cgid)?.values() ?? [])]);
    fileRTCReceiveManager.addReceivingFilesListener(cgid, setFiles);
    return () => fileRTCReceiveManager.removeReceivingFilesListener(cgid);
  }, [cgid]);
  const drawRow = (file: RTCTransferFile) => (
    <RTCReceivingFileItem key={file.id} cgid={cgid} file={file} receiver={receiver} />
  );
  return <ScrolledRows items={files} itemRender={drawRow} first={FIRST} />;
}
