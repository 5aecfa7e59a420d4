/** State of a file's upload or download. */
import { CodedError } from "@/utils/coded-error";

export type TransferType = "uploading" | "downloading";

/**
 * States are never modified in place; `update` merges changes into a new object.
 */
export interface TransferInfo {
  /** Type of the last transfer; empty if there was none. */
  readonly type: TransferType | "";
  /** In bytes; false for an upload that hasn't started. */
  readonly loaded: number | false;
  readonly error: unknown;
  readonly total?: number;
  /** Whether the transfer has ended, which can't be calculated if the size is unknown. */
  readonly isOver?: boolean;
}

/** The members of a file record that its transfer needs. */
export interface TransferredFile {
  readonly size: number;
  /**
   * True for a sent file and undefined if there was no upload. Other values, such as false or a
   * number, are read as a failed upload when no state exists yet.
   */
  readonly send: boolean | number | undefined;
  forceChange(changes: object): boolean;
}

const NONE: TransferInfo = { type: "", loaded: 0, error: null, isOver: false };

/**
 * Derives the first state from the stored record. A sent file counts as fully loaded but has no
 * transfer type, so it isn't reported as networking. An upload without confirmation starts as
 * failed, which makes it possible to offer sending it again.
 */
function createInfo({ send, size }: TransferredFile): TransferInfo {
  if (send === true) return { ...NONE, loaded: size };
  if (send === undefined) return NONE;
  const error = new CodedError("UPLOAD_FILE_FAILED", "UPLOAD_FILE_FAILED");
  return { type: "uploading", loaded: false, error };
}

/**
 * A transfer must be started before it is updated or finished, and with the same type; otherwise
 * `check` throws. Each change also puts a fresh instance into the file record, so read the
 * record's `networking` rather than keeping an old one.
 */
export class FileNetworking<File extends TransferredFile = TransferredFile> {
  constructor(
    readonly fileData: File,
    private state: TransferInfo = createInfo(fileData),
  ) {}

  get info(): TransferInfo {
    return this.state;
  }

  clone(): FileNetworking<File> {
    return new FileNetworking(this.fileData, { ...this.state });
  }

  get type(): TransferInfo["type"] {
    return this.state.type;
  }

  get loaded(): number | false {
    return this.state.loaded;
  }

  get total(): number {
    return this.state.total ?? this.fileData.size;
  }

  get error(): unknown {
    return this.isNetworking ? this.state.error : null;
  }

  /** Whether there was a transfer, including finished ones. */
  get isNetworking(): boolean {
    return this.type !== "";
  }

  /** In percent. */
  get progress(): number {
    // Uses the record's size, not the reported total: 150 of 200 bytes gives 75. An empty file
    // stays at 0, which also avoids dividing by zero, and a `loaded` of false counts as 0.
    const { size } = this.fileData;
    return size ? Math.max(0, Math.min(100, (100 * Number(this.loaded)) / size)) : 0;
  }

  get isInProgress(): boolean {
    // Ends at 100 percent even before `finish` is called. An empty file never gets there, so only
    // `isOver` or an error ends its transfer.
    return this.isNetworking && this.progress < 100 && !this.error && !this.state.isOver;
  }

  get isDownloading(): boolean {
    return this.type === "downloading" && this.isInProgress;
  }

  get isUploading(): boolean {
    return this.type === "uploading" && this.isInProgress;
  }

  get isFinished(): boolean {
    return this.isNetworking && !this.isInProgress;
  }

  get isFail(): boolean {
    return Boolean(this.error);
  }

  get isDownloadFail(): boolean {
    return this.type === "downloading" && this.isFail;
  }

  get isUploadFail(): boolean {
    return this.type === "uploading" && this.isFail;
  }

  startDownload(): void {
    this.start("downloading");
  }

  startUpload(): void {
    this.start("uploading");
  }

  private start(type: TransferType): void {
    // Blocks a second transfer in either direction while one is running. A failed or finished one
    // can be restarted, and spreading NONE clears its error and end mark.
    if (this.isInProgress) {
      throw new Error(`Start file ${type} failed, current type is ${this.type}.`);
    }
    this.update({ ...NONE, type });
  }

  updateDownloadLoaded(loaded: number, total = 0): void {
    this.updateLoaded("downloading", loaded, total);
  }

  updateUploadLoaded(loaded: number, total = 0): void {
    this.updateLoaded("uploading", loaded, total);
  }

  private updateLoaded(type: TransferType, loaded: number, total: number): void {
    this.check(type, `Update ${type} progress`);
    const known = Number(this.loaded);
    // Progress never goes backwards or beyond the total. With 300 of 1000 bytes known, a report of
    // 250 changes nothing and notifies nobody, while 1200 is stored as 1000.
    const reached = Math.max(known, Math.min(loaded, this.total));
    if (reached !== known) this.update({ loaded: reached, total: Math.max(total, this.total) });
  }

  finishDownloadFail(error: unknown): void {
    this.finish("downloading", { error });
  }

  finishUploadFail(error: unknown): void {
    this.finish("uploading", { error });
  }

  finishDownloadSuccess(cachePath?: string): void {
    // Without a path, the record's existing `cachePath` is left alone.
    this.finish("downloading", { loaded: this.total }, cachePath ? { cachePath } : {});
  }

  /** @param fields data from the server's response */
  finishUploadSuccess(fields: object): void {
    // `send` comes last so that the response can't override it; createInfo relies on it to
    // recognize sent files.
    this.finish("uploading", { loaded: this.total }, { ...fields, send: true });
  }

  private finish(type: TransferType, info: Partial<TransferInfo>, recordChanges = {}): void {
    // Checks the type but not the progress, because a transfer that has reached 100 percent no
    // longer counts as running and must still be finished. After a reset, a late result throws
    // here.
    this.check(type, `Finish file ${type}`);
    this.update({ ...info, isOver: true }, recordChanges);
  }

  private check(type: TransferType, action: string): void {
    if (type !== this.type) throw new Error(`${action} failed, current type is ${this.type}.`);
  }

  reset(): void {
    this.update(NONE);
  }

  /** Replaces the state object, so that views can detect the change by comparing. */
  update(info: Partial<TransferInfo>, recordChanges: object = {}): void {
    this.state = { ...this.state, ...info };
    // The state must be replaced first, since the clone copies it. Record changes and the new
    // state go into one call, so they are applied together.
    this.fileData.forceChange({ ...recordChanges, networking: this.clone() });
  }
}
