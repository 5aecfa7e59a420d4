import { lang } from "@/core/lang";

/**
 * Returns an error message if one of the files can't be read. Folders can't be distinguished from
 * files until they are read, and a file may have changed since it was chosen.
 */
export async function findUnreadable(files: readonly File[]): Promise<string | undefined> {
  for (const file of files) {
    try {
      await file.slice(0, 1).arrayBuffer();
    } catch (error) {
      console.warn("A file can't be read.", error);
      return lang.format("file.rtc.unreadable", file.name);
    }
  }
  return undefined;
}
