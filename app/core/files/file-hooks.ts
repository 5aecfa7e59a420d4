/** Files for views, which draw anew whenever something about them changes. */
import { useEffect, useState } from "react";
import useForceUpdate from "@/components/hooks/use-force-update";
import type { ChatMessage } from "@/core/im/chat-message";
import type { FileData } from "./file-data";
import { filesStore } from "./files-store";

/** Follows a list of a chat's files; the start runs once for each chat. */
function useFilesOfChat(
  cgid: string,
  read: (cgid: string) => readonly FileData[],
  start?: (cgid: string) => void,
): readonly FileData[] {
  const [shown, setShown] = useState(() => ({ cgid, files: read(cgid) }));
  useEffect(() => {
    const update = () => setShown({ cgid, files: read(cgid) });
    const id = filesStore.subscribeAny((files) => {
      if (files.some((file) => file.cgid === cgid)) update();
    });
    update();
    start?.(cgid);
    return () => {
      filesStore.unsubscribe(id);
    };
  }, [cgid, read, start]);
  return shown.cgid === cgid ? shown.files : read(cgid);
}

const readChatFiles = (cgid: string) => filesStore.getChatFiles(cgid);
const readUploadingFiles = (cgid: string) => filesStore.getChatUploadingFiles(cgid);

/** What the database holds comes by way of the store. */
const loadChatFiles = (cgid: string): void => {
  filesStore
    .loadChatFiles(cgid)
    .catch((error: unknown) => console.warn("The files of a chat can't be read.", error));
};

/** The files that the server has of a chat, the newest first; no pictures. */
export const useChatFiles = (cgid: string): readonly FileData[] =>
  useFilesOfChat(cgid, readChatFiles, loadChatFiles);

/** Files on their way to a chat, and those that didn't get there. */
export const useUploadingFiles = (cgid: string): readonly FileData[] =>
  useFilesOfChat(cgid, readUploadingFiles);

/** The file of a message. It is the same record after each change: draw from it, don't compare it. */
export function useMessageFile(message: ChatMessage): FileData | null {
  const { forceUpdate } = useForceUpdate();
  const file = filesStore.getMessageFile(message);
  const gid = file?.gid;
  useEffect(() => {
    if (!gid) return undefined;
    const id = filesStore.subscribe(gid, forceUpdate);
    return () => {
      filesStore.unsubscribe(id);
    };
  }, [gid, forceUpdate]);
  return file;
}
