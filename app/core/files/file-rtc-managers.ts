/**
 * Offered and running file transfers by the gid of their chat, with their connections. They only
 * exist in the main window.
 */
import { RTC_FILE_STATUS, type RTCTransferFile, type TransferFiles } from "./file-rtc-model";
import type { FileRTCReceiver } from "./file-rtc-receiver";
import type { FileRTCSender } from "./file-rtc-sender";

type FilesListener = (files: readonly RTCTransferFile[]) => unknown;

interface Peer {
  closeDataChannel(id: string): void;
  destroy(): void;
}

/** Stores one list of files, one listener and at most one connection for each chat. */
class TransferManager<AnyPeer extends Peer> {
  private readonly files = new Map<string, TransferFiles>();
  private readonly listeners = new Map<string, FilesListener>();
  private readonly peers = new Map<string, AnyPeer>();
  /** Chats whose listener will be notified in the next frame. */
  private readonly changed = new Set<string>();

  protected readonly getFiles = (cgid: string): TransferFiles | undefined => this.files.get(cgid);

  protected readonly getFile = (cgid: string, id: string): RTCTransferFile | undefined =>
    this.files.get(cgid)?.get(id);

  /** Returns the files of all chats. */
  getAllFiles(): readonly RTCTransferFile[] {
    return [...this.files.values()].flatMap((files) => [...files.values()]);
  }

  protected readonly setFiles = (cgid: string, files: TransferFiles): void => {
    if (files.size > 0) this.files.set(cgid, files);
    else this.files.delete(cgid);
    this.tellListener(cgid);
  };

  /**
   * Removes a file. The connection is closed with the last file, even if its channels haven't
   * opened yet.
   */
  protected readonly removeFile = (cgid: string, id: string): void => {
    const files = this.files.get(cgid);
    if (!files?.delete(id)) return;
    this.peers.get(cgid)?.closeDataChannel(id);
    if (files.size > 0) this.tellListener(cgid);
    else this.removePeer(cgid);
  };

  protected readonly acceptFile = (cgid: string, id: string): void => {
    const file = this.getFile(cgid, id);
    if (!file) return;
    file.status = RTC_FILE_STATUS.accepted;
    this.tellListener(cgid);
  };

  protected readonly setListener = (cgid: string, listener: FilesListener): void => {
    this.listeners.set(cgid, listener);
  };

  protected readonly removeListener = (cgid: string): void => {
    this.listeners.delete(cgid);
  };

  protected readonly getPeer = (cgid: string): AnyPeer | undefined => this.peers.get(cgid);

  protected readonly getAllPeers = (): readonly AnyPeer[] => [...this.peers.values()];

  /** Replaces the chat's connection. The files are kept and transferred over the new one. */
  protected readonly storePeer = (cgid: string, peer: AnyPeer): void => {
    const earlier = this.peers.get(cgid);
    this.peers.set(cgid, peer);
    earlier?.destroy();
  };

  /** Closes the chat's connection and removes its files. */
  protected readonly removePeer = (cgid: string): void => {
    const peer = this.peers.get(cgid);
    this.peers.delete(cgid);
    this.files.delete(cgid);
    peer?.destroy();
    this.tellListener(cgid);
  };

  protected readonly clearPeers = (): void => {
    for (const cgid of [...this.peers.keys()]) this.removePeer(cgid);
  };

  /** Also removes files that are only offered, because the next account has other chats. */
  reset(): void {
    for (const cgid of new Set([...this.peers.keys(), ...this.files.keys()])) this.removePeer(cgid);
  }

  /**
   * Notifies the listener once per frame at most, because the other client can offer thousands of
   * files, any number of times.
   */
  private tellListener(cgid: string): void {
    if (this.changed.has(cgid)) return;
    this.changed.add(cgid);
    requestAnimationFrame(() => {
      this.changed.delete(cgid);
      this.listeners.get(cgid)?.([...(this.files.get(cgid)?.values() ?? [])]);
    });
  }
}

export class FileRTCReceiveManager extends TransferManager<FileRTCReceiver> {
  readonly getReceivingFile = this.getFile;
  readonly getReceivingFiles = this.getFiles;
  readonly setReceivingFiles = this.setFiles;
  readonly removeReceivingFile = this.removeFile;
  readonly addReceivingFilesListener = this.setListener;
  readonly removeReceivingFilesListener = this.removeListener;
  readonly getRTCReceiver = this.getPeer;
  readonly getRTCAllReceiver = this.getAllPeers;
  readonly storeRTCReceiver = this.storePeer;
  readonly removeRTCReceiver = this.removePeer;
  readonly clearRTCReceiver = this.clearPeers;
  private readonly acceptedBatches = new WeakSet<TransferFiles>();

  acceptReceivingFile(cgid: string, id: string): void {
    const batch = this.getFiles(cgid);
    if (batch) this.acceptedBatches.add(batch);
    this.acceptFile(cgid, id);
  }

  /** Returns whether the user has accepted one of the currently offered files on this device. */
  hasAcceptedFile(cgid: string): boolean {
    const batch = this.getFiles(cgid);
    return batch !== undefined && this.acceptedBatches.has(batch);
  }
}

/** File whose transfer has failed. The user can offer it again. */
export interface FailedFile extends Pick<RTCTransferFile, "id" | "name" | "size"> {
  readonly originFile: File;
}

type FailedFilesListener = (files: readonly FailedFile[]) => unknown;

interface FailedFiles {
  /** The files that were offered together. */
  readonly batch: TransferFiles;
  readonly files: Map<string, FailedFile>;
}

export class FileRTCSendManager extends TransferManager<FileRTCSender> {
  private readonly failed = new Map<string, FailedFiles>();
  private readonly failedListeners = new Map<string, FailedFilesListener>();

  readonly getSendingFile = this.getFile;
  readonly getSendingFiles = this.getFiles;
  readonly setSendingFiles = this.setFiles;
  readonly removeSendingFile = this.removeFile;
  readonly acceptSendingFile = this.acceptFile;
  readonly addSendingFilesListener = this.setListener;
  readonly removeSendingFilesListener = this.removeListener;
  readonly getRTCSender = this.getPeer;
  readonly getRTCAllSender = this.getAllPeers;
  readonly storeRTCSender = this.storePeer;
  readonly removeRTCSender = this.removePeer;
  readonly clearRTCSender = this.clearPeers;

  /**
   * Moves some or all files of a chat to the failed ones. Replaces failed files of earlier offers.
   */
  removeSendingFiles(cgid: string, ids?: readonly string[]): void {
    const batch = this.getFiles(cgid);
    if (!batch) return;
    const earlier = this.failed.get(cgid);
    const files = earlier?.batch === batch ? earlier.files : new Map<string, FailedFile>();
    this.failed.set(cgid, { batch, files });
    for (const id of ids ?? [...batch.keys()]) {
      const { name, size, originFile } = batch.get(id) ?? {};
      if (name === undefined || size === undefined || !originFile) continue;
      files.set(id, { id, name, size, originFile });
      this.removeFile(cgid, id);
    }
    this.tellFailedListener(cgid);
  }

  delSendFailedFile(cgid: string, id: string): void {
    this.failed.get(cgid)?.files.delete(id);
    this.tellFailedListener(cgid);
  }

  setSendFailedFilesListener(cgid: string, listener: FailedFilesListener): void {
    this.failedListeners.set(cgid, listener);
  }

  delSendFailedFilesListener(cgid: string): void {
    this.failedListeners.delete(cgid);
  }

  override reset(): void {
    super.reset();
    const chats = [...this.failed.keys()];
    this.failed.clear();
    for (const cgid of chats) this.tellFailedListener(cgid);
  }

  private tellFailedListener(cgid: string): void {
    this.failedListeners.get(cgid)?.([...(this.failed.get(cgid)?.files.values() ?? [])]);
  }
}

export const fileRTCSendManager = new FileRTCSendManager();
export const fileRTCReceiveManager = new FileRTCReceiveManager();

/** Available in the developer console. */
Object.assign(globalThis, {
  $fileRTCSendManager: fileRTCSendManager,
  $fileRTCReceiveManager: fileRTCReceiveManager,
});
