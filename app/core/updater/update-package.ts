import type { TransferFile } from "@/platform/desktop/file-cache";

/** The archive of a new version, as transfers see it. */
export class UpdatePackage implements TransferFile {
  readonly storageType = "cache";
  readonly name: string;
  cachePath: string | null = null;

  constructor(
    readonly gid: string,
    readonly remoteUrl: string,
  ) {
    this.name = `${gid}.zip`;
  }

  get storageName(): string {
    return this.name;
  }

  get storageThumbnailName(): string {
    return this.name;
  }

  setCachePath(path: string): void {
    this.cachePath = path;
  }
}
