import { useEffect } from "react";
import useForceUpdate from "@/components/hooks/use-force-update";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { FileData } from "@/core/files/file-data";
import type { ChatMessage } from "@/core/im/chat-message";

/** The file of a message. It is the same record after each change: draw from it, don't compare it. */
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
