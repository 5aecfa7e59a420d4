import { useEffect } from "react";
import useForceUpdate from "@/components/hooks/use-force-update";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { FileData } from "@/core/files/file-data";
import type { ChatMessage } from "@/core/im/chat-message";

/**
 * Returns the file of a message. The record is changed in place, so it can't be used to detect
 * changes.
 */
export default function useMessageFile(message: ChatMessage): FileData | null {
  const { forceUpdate } = useForceUpdate();
  const file = chathistoryAPI.filesStore.getMessageFile(message);
  const gid = file?.gid;
  useEffect(() => {
    if (!gid) return undefined;
    const id = chathistoryAPI.filesStore.subscribe(gid, forceUpdate);
    return () => {
      chathistoryAPI.filesStore.unsubscribe(id);
    };
  }, [gid, forceUpdate]);
  return file;
}
