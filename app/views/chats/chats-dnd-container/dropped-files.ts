/** Content of a drop on the window. */

export type Dropped =
  | { readonly kind: "files"; readonly files: readonly File[] }
  /** Folders can't be sent. */
  | { readonly kind: "folder" }
  | { readonly kind: "nothing" };

export function readDropped({ items, files }: DataTransfer): Dropped {
  for (const item of items) {
    // Neither folders nor many files have a type, so the entry has to be checked.
    if (item.kind !== "file" || item.type !== "") continue;
    if (typeof item.webkitGetAsEntry !== "function") break;
    if (item.webkitGetAsEntry()?.isDirectory) return { kind: "folder" };
  }
  return files.length > 0 ? { kind: "files", files: [...files] } : { kind: "nothing" };
}
