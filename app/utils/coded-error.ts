/*
 * Brings failures of different kinds into one error class with a code, a message and a set of
 * further fields. `create` sorts a value by its kind and passes the pieces to the constructor,
 * which copies the fields into `extras`. The accessors `detail` and `error` store nothing
 * themselves: they read and write that same object, so a change through one of them also shows in
 * `getExtras`.
 */
import { isRecord } from "./is-record";

/** Error codes of the shared modules. Other modules use further codes as plain texts. */
export const Codes = {
  COMMON_ERROR: "COMMON_ERROR",
  SERVER_VERSION_UNKNOWN: "SERVER_VERSION_UNKNOWN",
  SERVER_VERSION_NOT_SUPPORT: "SERVER_VERSION_NOT_SUPPORT",
  USER_INVALID: "USER_INVALID",
  USER_DENY_UPLOAD: "USER_DENY_UPLOAD",
  BUSY: "BUSY",
  CLIENT_REQUIRE_UPDATE: "CLIENT_REQUIRE_UPDATE",
  SOCKET_CLOSED: "SOCKET_CLOSED",
  SOCKET_FAIL: "SOCKET_FAIL",
  SOCKET_TIMEOUT: "SOCKET_TIMEOUT",
  HTTP_DATA_ERROR: "HTTP_DATA_ERROR",
  HTTP_REQUEST_FAIL: "HTTP_REQUEST_FAIL",
  HTTP_STATUS_ERROR: "HTTP_STATUS_ERROR",
  HTTP_ABORT: "HTTP_ABORT",
  HTTP_ERROR: "HTTP_ERROR",
  HTTP_ETIMEDOUT: "HTTP_ETIMEDOUT",
  NET_TRACEROUTE_ERROR: "NET_TRACEROUTE_ERROR",
  NET_PING_FAIL: "NET_PING_FAIL",
  NET_LOOKUP_FAIL: "NET_LOOKUP_FAIL",
  WRONG_RESULT: "WRONG_RESULT",
  EMPTY_FILE_DATA: "EMPTY_FILE_DATA",
  TYPE_ERROR: "TYPE_ERROR",
  INVALID_TOKEN: "INVALID_TOKEN",
  INVALID_URL: "INVALID_URL",
  BACKEND_SERVER_ERROR: "BACKEND_SERVER_ERROR",
  NAMESERVER_NOT_FOUND: "NAMESERVER_NOT_FOUND",
} as const;

export type ErrorExtras = Record<string, unknown>;

/**
 * An error that can be shown to users. The language table has a sentence for its code, whose
 * placeholders are filled from `extras`.
 */
export class CodedError extends Error {
  override readonly name = "CodedError";
  readonly code: string;
  /**
   * Only the reference is fixed. The contents still change through `setExtras` and the setters
   * below.
   */
  readonly extras: ErrorExtras;
  /** Creation time in milliseconds. */
  readonly time = Date.now();

  constructor(code: string, extras: ErrorExtras);
  constructor(code: string, message?: string | null, extras?: ErrorExtras);
  constructor(code: string, messageOrExtras?: string | null | ErrorExtras, extras?: ErrorExtras) {
    const onlyExtras = isRecord(messageOrExtras);
    // With `||`, null and an empty text also fall back to the code in brackets, such as "[BUSY]".
    super((onlyExtras ? undefined : messageOrExtras) || `[${code}]`);
    this.code = code;
    // The copy keeps later calls of `setExtras` from changing the caller's object.
    this.extras = { ...(onlyExtras ? messageOrExtras : extras) };
  }

  /** Converts any thrown value to a coded error. Coded errors are returned unchanged. */
  static create(value: unknown, code: string = Codes.COMMON_ERROR): CodedError {
    if (typeof value === "string") return new CodedError(code, value);
    // This must come before the test for `Error`, which coded errors pass too; they would be
    // wrapped and lose their code.
    if (value instanceof CodedError) return value;
    if (value instanceof Error) {
      const error = new CodedError(code, value.message, { error: value });
      // The stack then leads to the place of the original failure instead of this method.
      error.stack = value.stack;
      return error;
    }
    if (isRecord(value) && "message" in value) {
      const { message, ...extras } = value;
      // The caller's record loses its message as well, so a second call with the same object ends
      // at TYPE_ERROR below.
      Reflect.deleteProperty(value, "message");
      // For a record with the code "C", a requested "X" wins and "C" stays in the extras. Only an
      // empty requested code lets "C" become the error's code.
      if (code || !("code" in extras)) return new CodedError(code, String(message), extras);
      const { code: ownCode, ...others } = extras;
      Reflect.deleteProperty(value, "code");
      return new CodedError(String(ownCode), String(message), others);
    }
    return new CodedError(
      Codes.TYPE_ERROR,
      "Cannot create a CodedError instance with the given params.",
      { error: value },
    );
  }

  getExtras(): ErrorExtras;
  getExtras(name: string): unknown;
  /**
   * Without a name, the live object is returned, not a copy.
   */
  getExtras(name?: string): unknown {
    return name === undefined ? this.extras : this.extras[name];
  }

  setExtras(extras: unknown): void {
    if (isRecord(extras)) Object.assign(this.extras, extras);
  }

  get detail(): unknown {
    return this.extras.detail;
  }

  set detail(detail: unknown) {
    this.setExtras({ detail });
  }

  get error(): unknown {
    return this.extras.error;
  }

  set error(error: unknown) {
    this.setExtras({ error });
  }

  get detailMessage(): string {
    const { detail, message } = this;
    // A detail equal to the message isn't repeated: "m" with "d" gives two lines, "m" with "m"
    // gives one.
    return detail && detail !== message ? `${message}\n${detail}` : message;
  }
}
