import FileListItem from "./file-list-item";
import { useUploadingFiles } from "./use-chat-files";

export interface ChatTransfersProps {
  cgid: string;
}

/** Files on their way into a chat, and those that didn't get there. */
export default function ChatTransfers({ cgid }: ChatTransfersProps) {
  return useUploadingFiles(cgid).map((file) => (
    <FileListItem key={file.gid} file={file} canPreview={false} />
  ));
}
