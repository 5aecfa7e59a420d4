import { useEffect, useState } from "react";
import type { FileData } from "@/core/files/file-data";
import { filesStore } from "@/core/files/files-store";

/**
 * Returns a list of a chat's files and keeps it up to date. `start` is called once for each chat.
 */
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

/** Loads the files from the database into the store. */
const loadChatFiles = (cgid: string): void => {
  filesStore
    .loadChatFiles(cgid)
    .catch((error: unknown) => console.warn("The files of a chat can't be read.", error));
};

/** Returns the uploaded files of a chat without pictures, the newest first. */
const useChatFiles = (cgid: string): readonly FileData[] =>
  useFilesOfChat(cgid, readChatFiles, loadChatFiles);

/** Returns the running and failed uploads of a chat. */
export const useUploadingFiles = (cgid: string): readonly FileData[] =>
  useFilesOfChat(cgid, readUploadingFiles);

export default useChatFiles;
