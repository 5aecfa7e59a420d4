/*
 * Provides the common layout of the direct transfer rows and the details for those that have
 * progress. TransferItem arranges the icon, name, details and buttons, while its callers decide
 * what the last two contain. TransferInfos is one such content, used for both directions with a
 * different arrow icon. Failed transfers use the same layout with their own details.
 */
import type { ReactNode } from "react";
import Icon from "@/components/icon";
import type { RTCTransferFile } from "@/core/files/file-rtc-model";
import { formatBytes } from "@/utils/string-helper";
import useLang from "@/views/common/use-lang";
import FileIcon from "@/views/files/file-icon";
import "@/views/files/files.css";
import { withoutTurningMarks } from "@/utils/string-helper";
import type { TransferProgress } from "./use-transfer-progress";

export interface TransferItemProps {
  /**
   * Only the name is needed, so entries for failed files fit as well as full transfer records.
   */
  file: Pick<RTCTransferFile, "name">;
  /**
   * When it is missing, FileIcon falls back to the file's own network progress, if there is any.
   */
  progress?: number;
  infos: ReactNode;
  /** Action buttons. */
  children: ReactNode;
}

/** Row for a direct transfer. Looks like the rows for uploads. */
export function TransferItem({ file, progress, infos, children }: TransferItemProps) {
  // Used for the visible text and the tooltip. FileIcon still gets the unchanged file, so the icon
  // is chosen by the real name.
  const name = withoutTurningMarks(file.name);
  return (
    <div className="app-file-list-item app-transfer-item">
      <FileIcon file={file} size={30} progress={progress} />
      <div className="content">
        <div className="title" title={name}>
          {name}
        </div>
        <div className="infos">{infos}</div>
      </div>
      <div className="app-file-actions">{children}</div>
    </div>
  );
}

export interface TransferInfosProps {
  file: RTCTransferFile;
  progress: TransferProgress;
  /** Arrow icon for the direction of the transfer. */
  icon: string;
}

/** Progress, speed and remaining time of a transfer. */
export function TransferInfos({ file, progress, icon }: TransferInfosProps) {
  const [lang] = useLang();
  const { status, size } = file;
  // Nothing has been transferred before the offer is accepted, so only the total size is shown.
  // Any other status continues below.
  if (status === "pending") {
    return (
      <>
        <span>{lang.string("file.rtc.waiting")}</span>
        <span>{formatBytes(size)}</span>
      </>
    );
  }
  // Speed and remaining time are left out while they are 0. A transfer that has just begun thus
  // shows only its state and the transferred and total size.
  const { offset, speed, remainingTime } = progress;
  return (
    <>
      <span className="state">{lang.string("file.rtc.transferring")}</span>
      {speed > 0 && (
        <span className="speed">
          <Icon name={icon} />
          {`${formatBytes(speed)}/s`}
        </span>
      )}
      <span>{`${formatBytes(offset)}/${formatBytes(size)}`}</span>
      {remainingTime > 0 && <span>{lang.format("file.rtc.time", remainingTime)}</span>}
    </>
  );
}
