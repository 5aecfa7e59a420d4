/** Sends the files of a chat to the other client. */
import { FileRTCBase, OPENING_TIME } from "./file-rtc-base";
import { fileRTCSendManager } from "./file-rtc-managers";
import { FILE_BROAD_MESSAGE_TYPES, RTC_FILE_STATUS, type RTCTransferFile } from "./file-rtc-model";
import { postTransferNotice } from "./file-rtc-signals";
import { readSlices } from "./file-rtc-slices";

export const INITIATOR_CHANNEL_STATUS_CHANGE_EVENT = "rtc.sender.dataChannel.status.change";

/** Number of buffered bytes in a channel below which the next slice is added. */
const LOW_WATER = 32_768;
/** Maximum number of bytes that the other client may have received but not written. */
const MAX_UNWRITTEN = 50_000_000;

export class FileRTCSender extends FileRTCBase {
  protected override readonly role = "initiator";
  protected override readonly statusEvent = INITIATOR_CHANNEL_STATUS_CHANGE_EVENT;
  /** Number of bytes that the other client has written. Older clients don't report it. */
  private readonly writtenMap = new Map<string, number>();
  private readonly sentFiles = new Set<string>();

  readonly setSendProgressListener = this.setProgressListener;
  readonly delSendProgressListener = this.removeProgressListener;

  protected override get isRegistered(): boolean {
    return fileRTCSendManager.getRTCSender(this.cgid) === this;
  }

  protected override getFiles(): readonly RTCTransferFile[] {
    return [...(fileRTCSendManager.getSendingFiles(this.cgid)?.values() ?? [])];
  }

  /** Opens a channel for each offered file. Pending files may be accepted later. */
  async createPeerConnection(): Promise<void> {
    for (const file of this.getFiles()) this.createDataChannel(file);
    try {
      await this.peerConn.setLocalDescription();
      if (this.peerConn.localDescription) this.sendWsMessage(this.peerConn.localDescription);
    } catch (error) {
      this.logError(error);
    }
  }

  async onGetAnswer(description: RTCSessionDescriptionInit): Promise<void> {
    await this.setRemoteDescription(description).catch(this.logError);
  }

  private createDataChannel(file: RTCTransferFile): void {
    const channel = this.peerConn.createDataChannel(file.id);
    channel.bufferedAmountLowThreshold = LOW_WATER;
    this.holdDataChannel(file, channel);
    channel.addEventListener("open", () => this.sendFile(file.id));
    channel.addEventListener("message", ({ data }) => {
      if (typeof data === "string") this.writtenMap.set(file.id, Number(data));
    });
  }

  /** Sends an accepted file when its channel is open. */
  async sendFile(id: string): Promise<void> {
    const file = fileRTCSendManager.getSendingFile(this.cgid, id);
    if (!file?.originFile || file.status !== RTC_FILE_STATUS.accepted) return;
    const channel = this.getDataChannel(id);
    if (channel?.readyState !== "open") {
      this.expectOpening();
      return;
    }
    try {
      await this.sendSlices(file, file.originFile, channel);
    } catch (error) {
      // The file can't be read, for example because it was changed or removed.
      this.logError(error);
      if (this.isRegistered) this.loseFiles([file]);
    }
  }

  private async sendSlices(
    file: RTCTransferFile,
    content: File,
    channel: RTCDataChannel,
  ): Promise<void> {
    let offset = 0;
    let goOn = (): void => {};
    for (const event of ["bufferedamountlow", "message", "close"]) {
      channel.addEventListener(event, () => goOn());
    }
    const isBusy = (length: number): boolean =>
      channel.bufferedAmount > LOW_WATER ||
      offset + length - (this.writtenMap.get(file.id) ?? offset) > MAX_UNWRITTEN;
    for await (const slice of readSlices(content)) {
      while (channel.readyState === "open" && isBusy(slice.length)) {
        await new Promise<void>((resolve) => {
          goOn = resolve;
        });
      }
      if (channel.readyState !== "open") return;
      channel.send(slice);
      offset += slice.length;
      this.noteProgress(file, offset);
    }
    this.sentFiles.add(file.id);
  }

  private expectOpening(): void {
    setTimeout(() => {
      if (!this.hasOpened && this.isRegistered) this.loseFiles(this.getFiles());
    }, OPENING_TIME);
  }

  /** The other client closes the channel after saving the file. */
  protected override handleClosedChannel(file: RTCTransferFile): void {
    const { id, size } = file;
    const isSaved = this.sentFiles.has(id) && (this.writtenMap.get(id) ?? size) >= size;
    if (isSaved) fileRTCSendManager.removeSendingFile(this.cgid, id);
    else this.expectLoss(file);
  }

  protected override loseFiles(files: readonly RTCTransferFile[]): void {
    for (const file of files) {
      postTransferNotice(this.cgid, FILE_BROAD_MESSAGE_TYPES.exception, file);
    }
    fileRTCSendManager.removeSendingFiles(
      this.cgid,
      files.map(({ id }) => id),
    );
  }
}
