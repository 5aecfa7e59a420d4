/*
 * Draws a row for each file that useUploadingFiles returns, keyed by its gid and without the
 * preview action.
 */
import FileListItem from "./file-list-item";
import { useUploadingFiles } from "./use-chat-files";

export interface ChatTransfersProps {
  cgid: string;
}

/** Running and failed uploads of a chat. */
export default function ChatTransfers({ cgid }: ChatTransfersProps) {
  return useUploadingFiles(cgid).map((file) => (
    <FileListItem key={file.gid} file={file} canPreview={false} />
  ));
}
