import { useEffect, useState } from "react";
import type { FileData } from "@/core/files/file-data";
import { filesStore } from "@/core/files/files-store";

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
const useChatFiles = (cgid: string): readonly FileData[] =>
  useFilesOfChat(cgid, readChatFiles, loadChatFiles);

/** Files on their way to a chat, and those that didn't get there. */
export const useUploadingFiles = (cgid: string): readonly FileData[] =>
  useFilesOfChat(cgid, readUploadingFiles);

export default useChatFiles;
