/** WebSocket connection to the chat server, with its status and optional encryption. */
import { CodedError, Codes } from "@/utils/coded-error";
import { DEBUG_E, DEBUG_I } from "@/utils/debug";
import { maskSecrets } from "@/utils/mask-secrets";
import { StatusMapper } from "@/utils/status";

/** The first four values equal `WebSocket.readyState`. */
const STATUS = new StatusMapper({ CONNECTING: 0, OPEN: 1, CLOSING: 2, CLOSED: 3, UNCONNECT: 4 }, 4);

export type SocketStatusName = keyof typeof STATUS.$;

export interface FrameFlags {
  readonly binary: boolean;
}

export interface SocketOptions {
  /** Connect immediately. */
  readonly connect: boolean;
  /** The cipher's key: 32 bytes in UTF-8. */
  readonly userToken: string;
  /** The cipher's initialisation vector: 16 bytes. */
  readonly cipherIV: string;
  readonly encryptEnable: boolean;
  /** Parse received texts as JSON. */
  readonly parseJSON: boolean;
  /** Decrypt a frame if its text isn't valid JSON. */
  readonly encryptFallback: boolean;
  readonly onConnect?: () => void;
  /** Called when the connection closes before it was open. */
  readonly onConnectFail?: (event: CloseEvent) => void;
  readonly onClose?: (socket: SocketBase, ...close: CloseReport) => void;
  readonly onError?: (socket: SocketBase, error: Event) => void;
  readonly onData?: (socket: SocketBase, value: unknown, flags: FrameFlags) => void;
}

export type CloseReport = [
  code: number | undefined,
  reason: string | undefined,
  unexpected: boolean,
];

const DEFAULTS: SocketOptions = {
  connect: true,
  userToken: "",
  cipherIV: "",
  encryptEnable: true,
  parseJSON: true,
  encryptFallback: true,
};

/** Whether the client itself requested the close, judged by the reason. */
const isRequestedClose = (reason = ""): boolean =>
  reason === "close" || reason === "PING_TIMEOUT" || reason.startsWith("USER_KICKOFF");

const encoder = new TextEncoder();

export class SocketBase {
  static readonly STATUS = STATUS.$;

  url = "";
  options: SocketOptions = DEFAULTS;
  protected client: WebSocket | undefined;
  private readonly keeper = STATUS.create();

  /** Hooks for subclasses, called after the option of the same name. */
  protected onInit?(): void;
  protected onClose?(...close: CloseReport): void;
  protected onData?(value: unknown, flags: FrameFlags): void;

  get status(): number {
    return this.keeper.value;
  }

  set status(status: number | SocketStatusName) {
    this.keeper.change(status);
  }

  get statusName(): SocketStatusName | undefined {
    return this.keeper.name;
  }

  isStatus(status: number | SocketStatusName): boolean {
    return this.keeper.is(status);
  }

  get isConnected(): boolean {
    return this.isStatus("OPEN");
  }

  get isConnecting(): boolean {
    return this.isStatus("CONNECTING");
  }

  updateStatusFromClient(): void {
    this.status = this.client ? this.client.readyState : "UNCONNECT";
  }

  /** Closes the current connection, then connects with new options. */
  init(url: string, options: Partial<SocketOptions> = {}): void {
    this.close(1000, "Normal Closure From Init");
    this.options = { ...DEFAULTS, ...options };
    this.url = url;
    this.status = "UNCONNECT";
    if (this.options.connect && url) this.connect();
    this.onInit?.();
  }

  connect(): void {
    this.close(1000, "Normal Closure From Connect");
    const client = new WebSocket(this.url);
    this.status = "CONNECTING";
    client.binaryType = "arraybuffer";
    client.onopen = () => this.handleConnect();
    client.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
      const frame = typeof data === "string" ? encoder.encode(data) : new Uint8Array(data);
      this.handleData(frame, { binary: true });
    };
    client.onclose = (event) => {
      if (this.isConnecting) this.handleConnectFail(event);
      else this.handleClose(event.code, event.reason);
    };
    // Errors while connecting are reported by the close event that follows.
    client.onerror = (error) => {
      if (this.isConnected) this.handleError(error);
    };
    this.client = client;
  }

  reconnect(): void {
    this.connect();
  }

  /**
   * Sends one frame. Throws unless the socket is open, because a closing socket silently drops
   * data. Checks the socket rather than `status`, which a logout sets to CLOSING before it sends
   * its last message.
   */
  send(text: string, afterSend?: () => void): void {
    const { client, options } = this;
    if (client?.readyState !== WebSocket.OPEN) {
      throw new CodedError(Codes.SOCKET_CLOSED, "The connection is not open.");
    }
    const { encryptEnable, userToken, cipherIV } = options;
    const frame = encryptEnable
      ? localAPI.encrypt(text, userToken, cipherIV)
      : encoder.encode(text);
    client.send(frame);
    afterSend?.();
  }

  /** Code and reason are only passed to this client's handlers, not to the server. */
  close(code?: number, reason?: string): void {
    const { client } = this;
    if (!client) return;
    if (isRequestedClose(reason)) {
      if (DEBUG_I) {
        console.collapse("SOCKET Close", "indigoBg", reason, "indigoPale");
        console.groupEnd();
      }
      this.markClose();
    }
    this.handleClose(code, reason);
  }

  /** Marks the next close as expected. */
  markClose(): void {
    this.status = "CLOSING";
  }

  removeAllListeners(): void {
    const { client } = this;
    if (!client) return;
    client.onopen = null;
    client.onmessage = null;
    client.onclose = null;
    client.onerror = null;
  }

  protected handleConnect(): void {
    this.updateStatusFromClient();
    if (DEBUG_I) {
      console.collapse("SOCKET Connected", "indigoBg", maskSecrets(this.url), "indigoPale");
      console.groupEnd();
    }
    this.options.onConnect?.();
  }

  /** The status stays CONNECTING until the next attempt. */
  protected handleConnectFail(event: CloseEvent): void {
    this.options.onConnectFail?.(event);
  }

  /** Cleans up after a close and calls the handlers, once per connection. */
  protected handleClose(code?: number, reason?: string): void {
    const unexpected = !this.isStatus("CLOSING");
    this.removeAllListeners();
    this.client?.close();
    this.updateStatusFromClient();
    this.client = undefined;
    if (DEBUG_I) {
      const [url, text] = [maskSecrets(this.url), `${code} ${reason}`];
      console.collapse("SOCKET Closed", "indigoBg", url, "indigoPale", text, "");
      console.trace("stacktrace");
      console.groupEnd();
    }
    this.options.onClose?.(this, code, reason, unexpected);
    this.onClose?.(code, reason, unexpected);
  }

  protected handleError(error: Event): void {
    this.updateStatusFromClient();
    if (DEBUG_E) {
      console.collapse("SOCKET Error", "redBg", maskSecrets(this.url), "redPale");
      console.error(error);
      console.groupEnd();
    }
    this.options.onError?.(this, error);
  }

  protected handleData(_frame: Uint8Array<ArrayBuffer>, _flags: FrameFlags): void {}
}
