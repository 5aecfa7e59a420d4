/** File list for the dialogs that confirm sending. */
import type { ReactNode } from "react";
import type { FileData } from "@/core/files/file-data";
import { lang } from "@/core/lang";
import { formatBytes } from "@/utils/string-helper";
import FileIcon from "@/views/files/file-icon";
import "./files-to-send.css";

const ICON_SIZE = 30;

export const titleOfFiles = (files: readonly FileData[]): ReactNode =>
  lang.format("chat.confirmSendFiles.format", files.length);

export default function FilesToSend({ files }: { files: readonly FileData[] }) {
  return (
    <ul className="app-files-to-send">
      {files.map((file, place) => (
        <li key={`${place} ${file.name}`} className="app-file-list-item">
          <FileIcon file={file} size={ICON_SIZE} />
          <span className="title" title={file.name}>
            {file.name}
          </span>
          <small className="muted">{formatBytes(file.size)}</small>
        </li>
      ))}
    </ul>
  );
}
