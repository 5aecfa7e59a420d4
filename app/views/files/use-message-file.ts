import { chathistoryAPI } from "@/core/chathistory-api";
import type { FileData } from "@/core/files/file-data";
import type { ChatMessage } from "@/core/im/chat-message";
import useRecordNotices from "@/views/common/use-record-notices";

/**
 * Returns the file of a message. The record is changed in place, so it can't be used to detect
 * changes.
 */
export default function useMessageFile(message: ChatMessage): FileData | null {
  const file = chathistoryAPI.filesStore.getMessageFile(message);
  useRecordNotices(chathistoryAPI.filesStore, file?.gid);
  return file;
}
