/** A connection to the chat server: it opens, closes, keeps its status and sends frames. */
import { CodedError, Codes } from "@/utils/coded-error";
import { DEBUG_E, DEBUG_I } from "@/utils/debug";
import { maskSecrets } from "@/utils/mask-secrets";
import { StatusMapper } from "@/utils/status";

/** The first four are a connection's own states; without a connection it is UNCONNECT. */
const STATUS = new StatusMapper({ CONNECTING: 0, OPEN: 1, CLOSING: 2, CLOSED: 3, UNCONNECT: 4 }, 4);

export type SocketStatusName = keyof typeof STATUS.$;

/** Says in which form a frame came. */
export interface FrameFlags {
  readonly binary: boolean;
}

export interface SocketOptions {
  /** Connect at once. */
  readonly connect: boolean;
  /** The cipher's key, 32 bytes in UTF-8. */
  readonly userToken: string;
  /** Its initialisation vector, 16 bytes. */
  readonly cipherIV: string;
  /** Encrypt what is sent, decrypt what is received. */
  readonly encryptEnable: boolean;
  /** Deliver parsed JSON instead of texts. */
  readonly parseJSON: boolean;
  /** Try a frame whose text is no JSON as ciphertext. */
  readonly encryptFallback: boolean;
  readonly onConnect?: () => void;
  /** The connection closed before it was open. */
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

/** Closes that the client itself wants, by their reason. */
const isRequestedClose = (reason = ""): boolean =>
  reason === "close" || reason === "PING_TIMEOUT" || reason.startsWith("USER_KICKOFF");

const encoder = new TextEncoder();

export class SocketBase {
  static readonly STATUS = STATUS.$;

  url = "";
  options: SocketOptions = DEFAULTS;
  protected client: WebSocket | undefined;
  private readonly keeper = STATUS.create();

  /** Hooks of a subclass, each called after the option of that name. */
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

  /** Closes the present connection, then takes over the options and connects if they say so. */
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
    // While connecting, the close that follows tells of the failure.
    client.onerror = (error) => {
      if (this.isConnected) this.handleError(error);
    };
    this.client = client;
  }

  reconnect(): void {
    this.connect();
  }

  /**
   * Writes one frame. It throws unless the connection is open: a closing one would drop the text and
   * say nothing. The status doesn't tell, since a logout marks the close first and sends then.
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

  /** The server sees a close without status; code and reason are for this side. */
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

  /** The next close counts as expected. */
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

  /** The status stays CONNECTING until the next try. */
  protected handleConnectFail(event: CloseEvent): void {
    this.options.onConnectFail?.(event);
  }

  /** Tells of a close, once for each connection, and ends what is left of it. */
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

  protected handleData(_frame: Uint8Array, _flags: FrameFlags): void {}
}
