/*
 * Draws the row of a file that the user is offered or receives, with the buttons that fit its
 * state. A pending file can be accepted or refused, and an accepted one can be cancelled until it
 * reaches 100 percent. The progress comes from the receiver through useTransferProgress, and one
 * progress object feeds both the icon and the details. The buttons only call the actions; the row
 * changes when the parent passes a file with another status or when progress is reported.
 */
import Button from "@/components/button";
import { acceptOffer, cancelReceiving, refuseOffer } from "@/core/files/file-rtc-actions";
import type { TransferProgressListener } from "@/core/files/file-rtc-base";
import type { RTCTransferFile } from "@/core/files/file-rtc-model";
import type { FileRTCReceiver } from "@/core/files/file-rtc-receiver";
import useLang from "@/views/common/use-lang";
import { TransferInfos, TransferItem } from "./transfer-item";
import { useTransferProgress } from "./use-transfer-progress";

export interface RTCReceivingFileItemProps {
  cgid: string;
  file: RTCTransferFile;
  receiver: FileRTCReceiver | undefined;
}

/**
 * Kept outside the component so that it stays the same function on each render.
 * useTransferProgress has it in its effect's dependencies, and a function created during rendering
 * would remove and add the listener every time.
 */
const listen = (receiver: FileRTCReceiver, id: string, listener: TransferProgressListener) => {
  receiver.addReceiveProgressListener(id, listener);
  return () => receiver.removeReceiveProgressListener(id);
};

export function RTCReceivingFileItem({ cgid, file, receiver }: RTCReceivingFileItemProps) {
  const [lang] = useLang();
  const progress = useTransferProgress(receiver, file.id, listen);
  // The accessible label adds the file name, because several rows can show buttons with the same
  // text.
  const drawButton = (
    name: "file.rtc.accept" | "file.rtc.refuse" | "common.cancel",
    run: (cgid: string, file: RTCTransferFile) => unknown,
    className = "small",
  ) => (
    <Button
      className={className}
      label={lang.string(name)}
      aria-label={`${lang.string(name)}: ${file.name}`}
      onClick={() => run(cgid, file)}
    />
  );
  return (
    <TransferItem
      file={file}
      progress={progress.percent}
      infos={<TransferInfos file={file} progress={progress} icon="mdi-download" />}
    >
      {file.status === "pending" && (
        <>
          {drawButton("file.rtc.accept", acceptOffer, "small primary")}
          {drawButton("file.rtc.refuse", refuseOffer)}
        </>
      )}
      {file.status === "accepted" &&
        progress.percent < 100 &&
        drawButton("common.cancel", cancelReceiving)}
    </TransferItem>
  );
}
