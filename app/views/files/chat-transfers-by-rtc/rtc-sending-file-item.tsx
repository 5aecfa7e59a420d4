/*
 * Draws the row of a file that the user offers or sends. The sender's reports reach the row
 * through useTransferProgress, which subscribes with the `listen` function below. The only action
 * is to cancel, and it disappears once the progress reaches 100 percent.
 */
import Button from "@/components/button";
import { cancelSending } from "@/core/files/file-rtc-actions";
import type { TransferProgressListener } from "@/core/files/file-rtc-base";
import type { RTCTransferFile } from "@/core/files/file-rtc-model";
import type { FileRTCSender } from "@/core/files/file-rtc-sender";
import useLang from "@/views/common/use-lang";
import { TransferInfos, TransferItem } from "./transfer-item";
import { useTransferProgress } from "./use-transfer-progress";

export interface RTCSendingFileItemProps {
  cgid: string;
  file: RTCTransferFile;
  sender: FileRTCSender | undefined;
}

/**
 * Adapts the sender's method names to what useTransferProgress expects, and returns the function
 * that removes the listener. It has to stay outside the component, since a new function on each
 * render would restart the subscription.
 */
const listen = (sender: FileRTCSender, id: string, listener: TransferProgressListener) => {
  sender.setSendProgressListener(id, listener);
  return () => sender.delSendProgressListener(id);
};

export function RTCSendingFileItem({ cgid, file, sender }: RTCSendingFileItemProps) {
  const [lang] = useLang();
  // The button below depends on this value and not on the file's status, so an offer that is still
  // waiting for an answer can be cancelled too.
  const progress = useTransferProgress(sender, file.id, listen);
  const cancel = lang.string("common.cancel");
  return (
    <TransferItem
      file={file}
      progress={progress.percent}
      infos={<TransferInfos file={file} progress={progress} icon="mdi-upload" />}
    >
      {progress.percent < 100 && (
        <Button
          className="small"
          label={cancel}
          aria-label={`${cancel}: ${file.name}`}
          onClick={() => cancelSending(cgid, file)}
        />
      )}
    </TransferItem>
  );
}
