/** Files that people choose, drop or paste know where they lie on the disk. */
declare global {
  interface File {
    /** Empty for files that lie nowhere, such as a pasted picture. */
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
