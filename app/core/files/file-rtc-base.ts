/** Common base of both ends of a connection between two clients. */
import { events } from "@/core/events";
import { getCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { DEBUG_I } from "@/utils/debug";
import type { RTCTransferFile } from "./file-rtc-model";
import { sendTransferSignal, type TransferRole, type TransferSignal } from "./file-rtc-signals";

/** Interval in milliseconds for measuring the speed of a file and notifying its view. */
const SAMPLE_TIME = 1000;
/** Time in milliseconds to wait for a message that the other client has cancelled the file. */
const NEWS_TIME = 2000;
/** Time in milliseconds in which two clients must establish a connection. */
export const OPENING_TIME = 30_000;
/** Time in milliseconds for delivering the data that is still in the channels. */
const GOODBYE_TIME = 2000;

/** Called with the transferred fraction of the file, from 0 to 1. */
export type TransferProgressListener = (fraction: number) => unknown;

interface Progress {
  /** Transferred bytes. */
  offset: number;
  /** Bytes per second. */
  readonly speed: number;
  /** In seconds. */
  readonly remainingTime: number;
  /** Time of the last measurement. */
  readonly time: number;
  readonly sampleOffset: number;
}

/**
 * Tests each server separately, because the browser rejects the whole list if one URL is invalid.
 */
function isUsable(urls: string): boolean {
  try {
    new RTCPeerConnection({ iceServers: [{ urls }] }).close();
    return true;
  } catch (error) {
    console.warn(`"${urls}" can't be used as an ICE server.`, error);
    return false;
  }
}

function createConnectionConfig({
  server,
  stunPort,
  iceServers,
}: Pick<User, "server" | "stunPort" | "iceServers">): RTCConfiguration {
  const addresses = String(iceServers)
    .split(",")
    .map((address) => address.trim())
    .filter(Boolean);
  const urls = [`stun:${server?.hostname}:${stunPort}`, ...addresses].filter(isUsable);
  return { iceServers: urls.length > 0 ? [{ urls }] : [] };
}

export abstract class FileRTCBase {
  protected abstract readonly role: TransferRole;
  /** Name of the event, to which the chat's gid is added. */
  protected abstract readonly statusEvent: string;
  protected readonly peerConn: RTCPeerConnection;
  /** Whether the connection has been established. */
  hasOpened = false;
  private readonly dataChannelMap = new Map<string, RTCDataChannel>();
  private readonly progressMap = new Map<string, Progress>();
  private readonly listeners = new Map<string, TransferProgressListener>();
  /** Candidates that arrived before the remote description, which the browser needs first. */
  private earlyCandidates: RTCIceCandidateInit[] | undefined = [];

  constructor(
    readonly cgid: string,
    readonly theOtherID: number,
  ) {
    const user = getCurrentUser();
    this.peerConn = new RTCPeerConnection(user ? createConnectionConfig(user) : {});
    this.peerConn.addEventListener("icecandidate", ({ candidate: found }) => {
      if (!found?.candidate) return;
      const { sdpMLineIndex: label, sdpMid: id, candidate } = found;
      this.sendWsMessage({ type: "candidate", label, id, candidate, from: this.role });
    });
    this.peerConn.addEventListener("connectionstatechange", () => {
      const { connectionState } = this.peerConn;
      this.logStep(connectionState);
      // Ignore "disconnected", because such a connection often recovers without losing data.
      if (connectionState === "failed" || connectionState === "closed") this.expectLoss();
    });
  }

  /** False if another connection has replaced this one, or if the chat has no more files. */
  protected abstract get isRegistered(): boolean;
  protected abstract getFiles(): readonly RTCTransferFile[];
  /** Handles files that weren't transferred completely. */
  protected abstract loseFiles(files: readonly RTCTransferFile[]): void;
  /** Called when the other client has closed the channel or the connection has ended. */
  protected abstract handleClosedChannel(file: RTCTransferFile): void;

  sendWsMessage(signal: TransferSignal): void {
    this.logStep(signal.type);
    sendTransferSignal(this.cgid, this.theOtherID, signal).catch(this.logError);
  }

  async onGetCandidate(candidate: RTCIceCandidateInit): Promise<void> {
    if (this.earlyCandidates) this.earlyCandidates.push(candidate);
    else await this.peerConn.addIceCandidate(candidate).catch(this.logError);
  }

  protected async setRemoteDescription(description: RTCSessionDescriptionInit): Promise<void> {
    await this.peerConn.setRemoteDescription(description);
    const candidates = this.earlyCandidates ?? [];
    this.earlyCandidates = undefined;
    for (const one of candidates) await this.peerConn.addIceCandidate(one).catch(this.logError);
  }

  getDataChannel(id: string): RTCDataChannel | undefined {
    return this.dataChannelMap.get(id);
  }

  protected holdDataChannel(file: RTCTransferFile, channel: RTCDataChannel): void {
    const { id } = file;
    channel.binaryType = "arraybuffer";
    this.dataChannelMap.set(id, channel);
    channel.addEventListener("open", () => {
      this.hasOpened = true;
      this.emitStatus();
    });
    channel.addEventListener("error", ({ error }) => this.logError(error));
    channel.addEventListener("close", () => {
      // The entry is already removed if the channel was closed by this client.
      if (this.dataChannelMap.get(id) !== channel) return;
      this.dataChannelMap.delete(id);
      this.emitStatus();
      if (this.isRegistered) this.handleClosedChannel(file);
    });
  }

  closeDataChannel(id: string): void {
    const channel = this.dataChannelMap.get(id);
    this.dataChannelMap.delete(id);
    channel?.close();
    this.emitStatus();
  }

  destroy(): void {
    for (const id of [...this.dataChannelMap.keys()]) this.closeDataChannel(id);
    setTimeout(() => this.peerConn.close(), GOODBYE_TIME);
  }

  /**
   * Handles a file, or by default all files, as lost unless the other client reports a reason
   * shortly afterwards.
   */
  protected expectLoss(file?: RTCTransferFile): void {
    setTimeout(() => {
      if (!this.isRegistered) return;
      const files = this.getFiles().filter((one) => !file || one === file);
      if (files.length > 0) this.loseFiles(files);
    }, NEWS_TIME);
  }

  protected emitStatus(): void {
    events.emit(`${this.statusEvent}.${this.cgid}`);
  }

  getOffset(id: string): number {
    return this.progressMap.get(id)?.offset ?? 0;
  }

  getSpeed(id: string): number {
    return this.progressMap.get(id)?.speed ?? 0;
  }

  getRemainingTime(id: string): number {
    return this.progressMap.get(id)?.remainingTime ?? 0;
  }

  protected readonly setProgressListener = (
    id: string,
    listener: TransferProgressListener,
  ): void => {
    this.listeners.set(id, listener);
  };

  protected readonly removeProgressListener = (id: string): void => {
    this.listeners.delete(id);
  };

  /** Notifies the file's view of the first and the last bytes, and once per second in between. */
  protected noteProgress({ id, size }: RTCTransferFile, offset: number): void {
    const time = performance.now();
    const last = this.progressMap.get(id);
    const isThrough = offset >= size;
    const passed = last ? time - last.time : 0;
    if (last && !isThrough && passed <= SAMPLE_TIME) {
      last.offset = offset;
      return;
    }
    const speed = last && !isThrough ? ((offset - last.sampleOffset) * 1000) / passed : 0;
    const remainingTime = speed > 0 ? Math.ceil((size - offset) / speed) : 0;
    this.progressMap.set(id, { offset, speed, remainingTime, time, sampleOffset: offset });
    this.listeners.get(id)?.(size > 0 ? Number((offset / size).toFixed(4)) : 1);
  }

  protected logStep(step: string): void {
    if (!DEBUG_I) return;
    console.collapse("RTC-File", "blueBg", step, "bluePale");
    console.groupEnd();
  }

  protected readonly logError = (error: unknown): void => {
    if (error) console.warn("RTC-File", error);
  };
}
