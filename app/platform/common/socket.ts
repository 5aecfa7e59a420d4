import { DEBUG_W } from "@/utils/debug";
import { briefForLog } from "@/utils/log-brief";
import { type FrameFlags, SocketBase } from "./socket-base";

export type { CloseReport, FrameFlags, SocketOptions, SocketStatusName } from "./socket-base";

const encoder = new TextEncoder();
const decoder = new TextDecoder("utf-8", { ignoreBOM: true });

/** Minimum size for decrypting a frame in the background, for example a list of thousands of chats. */
const LARGE = 200_000;
const KEY_LENGTH = 32;

/** Decrypts and parses received frames. Unreadable frames are logged and dropped. */
export class Socket extends SocketBase {
  /** Resolves when the previous frame is delivered. Undefined if no frame is waiting. */
  private decrypting: Promise<void> | undefined;

  protected override handleData(frame: Uint8Array<ArrayBuffer>, flags: FrameFlags): void {
    // A message that arrives after a requested logout must not reset the status, or the close would
    // count as unexpected.
    if (!this.isStatus("CLOSING")) this.updateStatusFromClient();
    const isLarge = this.options.encryptEnable && frame.length >= LARGE;
    if (!isLarge && !this.decrypting) {
      this.deliver(flags, () => this.readFrame(frame));
      return;
    }
    const turn = this.deliverInTurn(frame, flags, isLarge);
    this.decrypting = turn;
    turn.finally(() => {
      if (this.decrypting === turn) this.decrypting = undefined;
    });
  }

  private async deliverInTurn(
    frame: Uint8Array<ArrayBuffer>,
    flags: FrameFlags,
    isLarge: boolean,
  ): Promise<void> {
    const { client, decrypting } = this;
    const decrypted = isLarge ? this.decryptLarge(frame) : undefined;
    const [result] = await Promise.allSettled([decrypted, decrypting]);
    // Ignore frames of a connection that was closed meanwhile.
    if (client !== this.client) return;
    this.deliver(flags, () => {
      if (result.status === "rejected") throw result.reason;
      return result.value === undefined ? this.readFrame(frame) : this.readText(result.value);
    });
  }

  private deliver(flags: FrameFlags, read: () => unknown): void {
    let value: unknown;
    try {
      value = read();
    } catch (error) {
      console.error("SOCKET: a frame can't be read and is dropped.", error);
      return;
    }
    this.options.onData?.(this, value, flags);
    this.onData?.(value, flags);
  }

  /** Uses the browser's cipher, which doesn't block the main thread. */
  private async decryptLarge(frame: Uint8Array<ArrayBuffer>): Promise<string> {
    const { userToken, cipherIV } = this.options;
    const [bytes, iv] = [encoder.encode(userToken), encoder.encode(cipherIV)];
    if (bytes.length !== KEY_LENGTH) throw new RangeError("Invalid key length");
    const key = await crypto.subtle.importKey("raw", bytes, "AES-CBC", false, ["decrypt"]);
    return decoder.decode(await crypto.subtle.decrypt({ name: "AES-CBC", iv }, key, frame));
  }

  private readText(text: string): unknown {
    return text === "" || !this.options.parseJSON ? text : JSON.parse(text);
  }

  private readFrame(frame: Uint8Array): unknown {
    const { encryptEnable, parseJSON, encryptFallback } = this.options;
    if (encryptEnable) return this.readText(this.decrypt(frame));
    const text = decoder.decode(frame);
    if (text === "" || !parseJSON) return text;
    try {
      return JSON.parse(text);
    } catch (error) {
      // Some servers encrypt even when the client has turned encryption off.
      if (!encryptFallback) throw error;
      const value: unknown = JSON.parse(this.decrypt(frame));
      if (DEBUG_W) {
        console.collapse("SOCKET Data Encrypt Fallback", "redBg", `${frame.length} B`, "redPale");
        console.log("value", briefForLog(value));
        console.groupEnd();
      }
      return value;
    }
  }

  private decrypt(frame: Uint8Array): string {
    const { userToken, cipherIV } = this.options;
    return localAPI.decrypt(frame, userToken, cipherIV);
  }
}
