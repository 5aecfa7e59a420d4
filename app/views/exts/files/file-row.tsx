import { memo } from "react";
import type { FileData } from "@/core/files/file-data";
import { filesStore } from "@/core/files/files-store";
import useRecordNotices from "@/views/common/use-record-notices";
import FileListItem from "@/views/files/file-list-item";

/** Renders itself again during a transfer, so that the list doesn't have to. */
function FileRow({ file }: { file: FileData }) {
  const { gid } = file;
  useRecordNotices(filesStore, gid);
  return <FileListItem file={file} data-file={gid} divider showDate showSender canViewMessage />;
}

export default memo(FileRow);
