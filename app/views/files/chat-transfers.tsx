import FileListItem from "./file-list-item";
import { useUploadingFiles } from "./use-chat-files";

export interface ChatTransfersProps {
  cgid: string;
}

/** Files on their way into a chat, and those that didn't get there. */
export default function ChatTransfers({ cgid }: ChatTransfersProps) {
  const files = useUploadingFiles(cgid);
  if (files.length === 0) return null;
  return (
    <div className="app-chat-transfers">
      {files.map((file) => (
        <FileListItem key={file.gid} file={file} canPreview={false} />
      ))}
    </div>
  );
}
