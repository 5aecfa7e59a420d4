import { DEBUG_W } from "@/utils/debug";
import { briefForLog } from "@/utils/log-brief";
import { type FrameFlags, SocketBase } from "./socket-base";

export type { CloseReport, FrameFlags, SocketOptions, SocketStatusName } from "./socket-base";

const decoder = new TextDecoder("utf-8", { ignoreBOM: true });

/** Decrypts and parses received frames. Unreadable frames are logged and dropped. */
export class Socket extends SocketBase {
  protected override handleData(frame: Uint8Array, flags: FrameFlags): void {
    // A message that arrives after a requested logout must not reset the status, or the close would
    // count as unexpected.
    if (!this.isStatus("CLOSING")) this.updateStatusFromClient();
    let value: unknown;
    try {
      value = this.readFrame(frame);
    } catch (error) {
      console.error("SOCKET: a frame can't be read and is dropped.", error);
      return;
    }
    this.options.onData?.(this, value, flags);
    this.onData?.(value, flags);
  }

  private readFrame(frame: Uint8Array): unknown {
    const { encryptEnable, parseJSON, encryptFallback } = this.options;
    const text = encryptEnable ? this.decrypt(frame) : decoder.decode(frame);
    if (text === "" || !parseJSON) return text;
    try {
      return JSON.parse(text);
    } catch (error) {
      // Some servers encrypt even when the client has turned encryption off.
      if (encryptEnable || !encryptFallback) throw error;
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
