/** Receives the files of a chat from the other client, and saves the accepted ones. */
import { showMessager } from "@/components/messager";
import { lang } from "@/core/lang";
import platform from "@/platform";
import { CodedError, Codes } from "@/utils/coded-error";
import { cancelReceiving, loseReceivingFiles } from "./file-rtc-actions";
import { FileRTCBase } from "./file-rtc-base";
import { fileRTCReceiveManager } from "./file-rtc-managers";
import { FILE_BROAD_MESSAGE_TYPES, RTC_FILE_STATUS, type RTCTransferFile } from "./file-rtc-model";
import { postTransferNotice } from "./file-rtc-signals";
import { setP2pFilePath } from "./files-store";

export const RESPONDER_CHANNEL_STATUS_CHANGE_EVENT = "rtc.receiver.dataChannel.status.change";

/** Received content of a file that is being written to the disk. */
class IncomingContent {
  private controller: ReadableStreamDefaultController<Uint8Array> | undefined;
  readonly stream = new ReadableStream<Uint8Array>({
    start: (controller) => {
      this.controller = controller;
    },
  });
  private missing: number;

  constructor(size: number) {
    this.missing = size;
  }

  get isWhole(): boolean {
    return this.missing === 0;
  }

  /** Ignores data beyond the file's size. */
  add(data: ArrayBuffer): void {
    const slice = new Uint8Array(data, 0, Math.min(data.byteLength, this.missing));
    this.missing -= slice.length;
    this.controller?.enqueue(slice);
    if (this.isWhole) this.controller?.close();
  }

  /** Ends the stream and keeps the content that was already written. */
  end(): void {
    if (!this.isWhole) this.controller?.close();
  }

  /** Aborts the stream and removes the content that was already written. */
  discard(): void {
    this.controller?.error(new CodedError(Codes.HTTP_ABORT, "The file transfer was cancelled."));
  }
}

export class FileRTCReceiver extends FileRTCBase {
  protected override readonly role = "responder";
  protected override readonly statusEvent = RESPONDER_CHANNEL_STATUS_CHANGE_EVENT;
  private readonly incomingMap = new Map<string, IncomingContent>();

  readonly addReceiveProgressListener = this.setProgressListener;
  readonly removeReceiveProgressListener = this.removeProgressListener;

  protected override get isRegistered(): boolean {
    return fileRTCReceiveManager.getRTCReceiver(this.cgid) === this;
  }

  protected override getFiles(): readonly RTCTransferFile[] {
    return [...(fileRTCReceiveManager.getReceivingFiles(this.cgid)?.values() ?? [])];
  }

  async onGetOffer(description: RTCSessionDescriptionInit): Promise<void> {
    this.peerConn.addEventListener("datachannel", ({ channel }) => this.createDataChannel(channel));
    try {
      await this.setRemoteDescription(description);
      await this.peerConn.setLocalDescription();
      if (this.peerConn.localDescription) this.sendWsMessage(this.peerConn.localDescription);
    } catch (error) {
      this.logError(error);
    }
  }

  private createDataChannel(channel: RTCDataChannel): void {
    const file = fileRTCReceiveManager.getReceivingFile(this.cgid, channel.label);
    if (!file || !this.isRegistered || this.getDataChannel(file.id)) {
      channel.close();
      return;
    }
    this.holdDataChannel(file, channel);
    const tellWritten = (total: number): void => {
      if (channel.readyState === "open") channel.send(String(total));
    };
    // Report the written bytes, so that newer clients pause if this disk is slower than the
    // connection.
    channel.addEventListener("open", () => tellWritten(0));
    channel.addEventListener("message", ({ data }) => {
      const isHeld = this.getDataChannel(file.id) === channel;
      if (isHeld && data instanceof ArrayBuffer) this.takeSlice(file, data, tellWritten);
    });
  }

  private takeSlice(
    file: RTCTransferFile,
    data: ArrayBuffer,
    tellWritten: (total: number) => void,
  ): void {
    if (file.status !== RTC_FILE_STATUS.accepted || !file.savedPath) {
      this.loseFiles([file]);
      return;
    }
    let incoming = this.incomingMap.get(file.id);
    // The file is complete, so further data is ignored. An empty file still gets here once and is
    // created below.
    if (incoming?.isWhole) return;
    if (!incoming) {
      incoming = new IncomingContent(file.size);
      this.incomingMap.set(file.id, incoming);
      void this.saveFile(file, file.savedPath, incoming, tellWritten);
    }
    incoming.add(data);
    this.noteProgress(file, Math.min(file.size, this.getOffset(file.id) + data.byteLength));
  }

  private async saveFile(
    file: RTCTransferFile,
    savedPath: string,
    { stream: content }: IncomingContent,
    tellWritten: (total: number) => void,
  ): Promise<void> {
    const { id, size } = file;
    const isWanted = () => fileRTCReceiveManager.getReceivingFile(this.cgid, id) === file;
    try {
      const about = { size, content, onWritten: tellWritten };
      const path = await platform.call("net.saveReceivedFile", savedPath, about);
      if (!path || !isWanted()) return;
      await setP2pFilePath(id, path).catch(this.logError);
      tellWritten(size);
      postTransferNotice(this.cgid, FILE_BROAD_MESSAGE_TYPES.reciveDone, file);
      fileRTCReceiveManager.removeReceivingFile(this.cgid, id);
    } catch (error) {
      if (!isWanted()) return;
      this.logError(error);
      cancelReceiving(this.cgid, file);
      showMessager(`${file.name}: ${lang.error(error)}`, { type: "danger", backdrop: false });
    }
  }

  /** Aborts receiving a file and removes its saved content. */
  clearReceivedFile(id: string): void {
    this.incomingMap.get(id)?.discard();
    this.incomingMap.delete(id);
  }

  override closeDataChannel(id: string): void {
    super.closeDataChannel(id);
    this.incomingMap.get(id)?.end();
    this.incomingMap.delete(id);
  }

  /** Returns whether the file's channel is open, or was open until the file was complete. */
  hasBegun(id: string): boolean {
    return this.getDataChannel(id) !== undefined || this.incomingMap.has(id);
  }

  /**
   * Returns whether a file was received completely. It may still have to be written to the disk.
   */
  private isHere({ id }: RTCTransferFile): boolean {
    return this.incomingMap.get(id)?.isWhole ?? false;
  }

  protected override handleClosedChannel(file: RTCTransferFile): void {
    if (!this.isHere(file)) this.expectLoss(file);
  }

  protected override loseFiles(files: readonly RTCTransferFile[]): void {
    loseReceivingFiles(
      this.cgid,
      files.filter((file) => !this.isHere(file)),
    );
  }
}
