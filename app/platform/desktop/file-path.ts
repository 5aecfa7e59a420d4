/** Adds the property `path` to chosen, dropped and pasted files. */
declare global {
  interface File {
    /** Empty for files that aren't on the disk, such as a pasted picture. */
    readonly path: string;
  }
}

export {};

Object.defineProperty(File.prototype, "path", {
  configurable: true,
  get(this: File): string {
    return shellAPI.getPathForFile(this) ?? "";
  },
});
