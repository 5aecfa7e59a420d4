/**
 * The page's connection to the chat server. Assigns replies to requests, and passes messages to
 * their handlers.
 */
import config from "@/config";
import { events, type Stop } from "@/core/events";
import { lang } from "@/core/lang";
import type { User } from "@/core/profile/user";
import { Socket, type SocketOptions } from "@/platform/common/socket";
import { CodedError, Codes } from "@/utils/coded-error";
import { DEBUG_I } from "@/utils/debug";
import { isRecord } from "@/utils/is-record";
import { briefForLog } from "@/utils/log-brief";
import { md5 } from "@/utils/md5";
import { PERF_MARK } from "@/utils/perf";
import { isPromise } from "@/utils/promise";
import { type AnswerTest, startReplyTimer, type Wait, waitForReply } from "./reply-wait";
import { decodeSocketMessage, encodeSocketMessage } from "./server-api-optimization";
import type { MethodAnswer, ServerMethod, ServerMethods, ServerRequest } from "./server-methods";
import { SocketLog } from "./socket-log";
import { SocketMessage } from "./socket-message";

export type { AnswerTest } from "./reply-wait";

/** Handles a message. `sendAndListen` resolves with the return value. */
export type SocketHandler<Answer = unknown> = (
  message: SocketMessage,
  socket: AppSocket,
) => Answer | undefined;

/**
 * Handlers by method, or by "module/method" for other modules of the server. A text is the name of
 * another method, whose handler is used.
 */
export type SocketHandlers = {
  readonly [Method in ServerMethod]?:
    | SocketHandler<ReturnType<ServerMethods[Method]>>
    | ServerMethod;
} & { readonly [other: `${string}/${string}`]: SocketHandler };

export interface LoginOptions extends Partial<SocketOptions> {
  /** Silence in milliseconds after which a ping is sent. False disables pings. */
  readonly pingInterval?: boolean | number;
  /** Prepares the stores once the server has accepted the login. Messages wait for this. */
  readonly prepare?: (reply: SocketMessage) => Promise<void>;
}

const PING_INTERVAL = 60_000;
const PING_TIMEOUT = 120_000;
const PING_TIMEOUT_CLOSE = [4000, "PING_TIMEOUT"] as const;

/** Messages that are received during a login, sorted by their role. */
interface WaitingMessages {
  userlogin?: SocketMessage;
  syssessionid?: SocketMessage;
  readonly others: SocketMessage[];
  readonly prepare: LoginOptions["prepare"];
  isComplete?: boolean;
}

/** A running login, from opening the connection to the server's reply. */
interface LoginAttempt {
  waitingMessages?: WaitingMessages;
  wait?: Wait;
  fail(error: unknown): void;
}

/** Uses the server's message as the reason if there is one. */
const createRefusal = ({ apiName, message = "" }: SocketMessage): CodedError =>
  new CodedError(Codes.SOCKET_FAIL, `${message}(${apiName} failed)`, {
    reason: message || lang.string("error.HTTP_STATUS_ERROR"),
  });

const createClosedError = (): CodedError =>
  new CodedError(
    Codes.SOCKET_CLOSED,
    "Socket connection is unexpectedly disconnected when logging in, usually because the server encountered an unhandled error.",
  );

export class AppSocket extends Socket {
  user: User | undefined;

  /** Request id of the latest login. */
  loginRid = "";
  /** Uses the wall clock, so that the time in which the computer sleeps counts as silence. */
  private lastHandTime = 0;
  private pingInterval: boolean | number = false;
  private pingTimer: ReturnType<typeof setInterval> | undefined;
  private attempt: LoginAttempt | undefined;
  /** True once the server has sent its copy of the settings after this login. */
  private hasSyncedSettings = false;
  private readonly handlers = new Map<string, SocketHandler | string>();
  private log = new SocketLog();

  get isLogging(): boolean {
    return this.attempt !== undefined;
  }

  /** Accepts any method, for example one that only a package knows. */
  setHandler(name: string, handler: SocketHandler | string): void {
    const method = name.toLowerCase();
    if (this.handlers.has(method)) {
      console.warn(`Warning: Socket message handler named "${name}" already exists.`);
    }
    this.handlers.set(method, handler);
  }

  /** Returns a function that removes the handlers. */
  setHandlers(handlers: SocketHandlers): Stop {
    for (const [name, handler] of Object.entries(handlers)) this.setHandler(name, handler);
    return () => {
      for (const name of Object.keys(handlers)) this.unsetHandler(name);
    };
  }

  unsetHandler(name: string): void {
    this.handlers.delete(name.toLowerCase());
  }

  getHandler(name: string): SocketHandler | string | undefined {
    return this.handlers.get(name.toLowerCase());
  }

  /**
   * Sends a request without waiting for the reply. A `SocketMessage` can have any method, for
   * example one of another module of the server, or one that only a package knows.
   */
  override async send(message: SocketMessage): Promise<SocketMessage>;
  override async send<Method extends ServerMethod>(
    request: ServerRequest<Method>,
  ): Promise<SocketMessage>;
  override async send(value: SocketMessage | ServerRequest): Promise<SocketMessage> {
    const message = SocketMessage.create(value);
    const { user } = this;
    if (user?.id) message.userID = user.id;
    message.createRequestID();
    const begin = performance.now();
    super.send(user ? encodeSocketMessage(user, message, this.log.perfData) : message.json);
    this.log.noteRequest(message, begin);
    return message;
  }

  /**
   * Sends a request like `send`, and resolves with the result of the reply's handler, or with the
   * whole reply.
   *
   * @param isAnswer recognises a reply that has no request id, among other messages of the same
   * method
   */
  async sendAndListen(message: SocketMessage, wantWholeMessage?: false): Promise<unknown>;
  async sendAndListen<Method extends ServerMethod>(
    request: ServerRequest<Method>,
    wantWholeMessage: true,
    isAnswer?: AnswerTest,
  ): Promise<SocketMessage>;
  async sendAndListen<Method extends ServerMethod>(
    request: ServerRequest<Method>,
    wantWholeMessage?: false,
    isAnswer?: AnswerTest,
  ): Promise<MethodAnswer<Method>>;
  async sendAndListen(
    value: SocketMessage | ServerRequest,
    wantWholeMessage = false,
    isAnswer?: AnswerTest,
  ): Promise<unknown> {
    if (!this.isConnected) {
      const text = "Cannot send message, because socket is disconnected.";
      throw new CodedError("SOCKET_CLOSE_ABNORMAL", text);
    }
    return this.ask(SocketMessage.create(value), wantWholeMessage, isAnswer).reply;
  }

  private ask(message: SocketMessage, wantWholeMessage = false, isAnswer?: AnswerTest): Wait {
    message.createRequestID();
    const wait = waitForReply(message, wantWholeMessage, isAnswer ?? this.concernsMe);
    this.send(message).catch(wait.cancel);
    return wait;
  }

  /** A change of a colleague isn't the reply to a change of the user's own data. */
  private readonly concernsMe: AnswerTest = ({ method, data }) => {
    const about = method.toLowerCase() === "userupdate" && isRecord(data) ? data.id : undefined;
    return !about || about === this.user?.id;
  };

  protected override onInit(): void {
    this.lastHandTime = 0;
    this.hasSyncedSettings = false;
    this.log = new SocketLog();
  }

  protected override onData(value: unknown): void {
    const message = decodeSocketMessage(this.user, value, this.log.perfData);
    if (!message) {
      console.error("Cannot handle data:", typeof value, JSON.stringify(value)?.length ?? 0);
      return;
    }
    this.lastHandTime = Date.now();
    const waitingMessages = this.attempt?.waitingMessages;
    if (waitingMessages) this.hold(message, waitingMessages).catch(this.attempt?.fail);
    else this.handleMessage(message);
  }

  /** Delays messages until the server has accepted the login and the stores are ready. */
  private async hold(message: SocketMessage, waiting: WaitingMessages): Promise<void> {
    const method = message.method.toLowerCase();
    if (method === "userlogin" && message.rid === this.loginRid) waiting.userlogin = message;
    else if (method === "syssessionid") waiting.syssessionid = message;
    else waiting.others.push(message);
    const { userlogin, syssessionid, others } = waiting;
    const isComplete = userlogin && (syssessionid || !userlogin.isSuccess);
    if (!isComplete || waiting.isComplete) return;
    waiting.isComplete = true;
    const { attempt } = this;
    // A large database can take longer to open than a server may take to reply.
    attempt?.wait?.stopTimer();
    if (userlogin.isSuccess) await waiting.prepare?.(userlogin);
    if (!attempt || this.attempt !== attempt) return;
    attempt.waitingMessages = undefined;
    for (const next of [userlogin, syssessionid, ...others]) if (next) this.handleMessage(next);
  }

  /** An exception in a handler only affects the callers that wait for this reply. */
  private handleMessage(message: SocketMessage): void {
    const { apiName, isSuccess } = message;
    const entry = this.getHandler(apiName) ?? this.getHandler(message.method);
    const handler = typeof entry === "string" ? this.findAliased(entry) : entry;
    let result: unknown;
    let error = isSuccess ? undefined : createRefusal(message);
    try {
      result = entry === undefined ? message.data : handler?.(message, this);
      if (isPromise(result)) result.then(undefined, (late) => this.logFailure(apiName, late));
    } catch (thrown) {
      this.logFailure(apiName, thrown);
      error ??= CodedError.create(thrown);
    }
    result = result === undefined ? isSuccess : result;
    this.log.noteMessage(message, entry !== undefined);
    if (apiName === "ping") return;
    try {
      events.emit("app_socket.message", message, result, error);
    } catch (thrown) {
      this.logFailure(apiName, thrown);
    }
  }

  private findAliased(name: string): SocketHandler | undefined {
    const seen = new Set<string>();
    let entry = this.getHandler(name);
    while (typeof entry === "string" && !seen.has(entry)) {
      seen.add(entry);
      entry = this.getHandler(entry);
    }
    return typeof entry === "string" ? undefined : entry;
  }

  private logFailure(apiName: string, error: unknown): void {
    console.error(`The message "${apiName}" could not be handled.`, briefForLog(error));
  }

  /**
   * Closes the current connection, opens a new one and resolves when the server has accepted the
   * login.
   */
  async login(
    user: User | undefined = this.user,
    { pingInterval = true, prepare, ...options }: LoginOptions = {},
    simple = false,
  ): Promise<User> {
    PERF_MARK("socketLoginBegin");
    if (!user) throw new Error("User is not defined.");
    this.attempt?.fail(createClosedError());
    // Close the connection before changing the user, so that listeners get the previous one.
    this.close(1000, "Normal Closure From Init");
    this.user = user;
    this.pingInterval = pingInterval;
    this.loginRid = `login_${config.system.device || "desktop"}_${user.account}`;
    user.loginError = undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const attempt: LoginAttempt = { waitingMessages: { others: [], prepare }, fail() {} };
    try {
      const isAccepted = await new Promise<unknown>((resolve, reject) => {
        attempt.fail = reject;
        this.attempt = attempt;
        timer = startReplyTimer("userlogin", reject);
        this.init(user.socketUrl, {
          userToken: user.token,
          cipherIV: user.cipherIV,
          encryptEnable: user.enableClientAES,
          onConnect: () => {
            clearTimeout(timer);
            attempt.wait = this.ask(
              SocketMessage.create({
                method: "userLogin",
                params: this.buildLoginParams(user, simple),
                rid: this.loginRid,
              }),
            );
            attempt.wait.reply.then(resolve, reject);
          },
          onConnectFail: (event) => {
            this.forgetClient();
            reject(new CodedError("SOCKET_CLOSE_ABNORMAL", { error: event }));
          },
          ...options,
        });
      });
      if (isAccepted !== true) throw user.loginError ?? new Error("Login result is not success.");
    } catch (error) {
      attempt.wait?.cancel(error);
      if (this.attempt === attempt) {
        this.attempt = undefined;
        // Otherwise a late reply could still complete the login.
        this.close(1000, "close");
      }
      throw error;
    } finally {
      clearTimeout(timer);
      PERF_MARK("socketLoginEnd", "socketLoginBegin");
    }
    this.attempt = undefined;
    this.startPing();
    this.syncUserSettings().catch((error: unknown) =>
      console.warn("The settings could not be compared with the server's.", briefForLog(error)),
    );
    return user;
  }

  private buildLoginParams(user: User, simple: boolean): readonly unknown[] {
    const { serverName, account, authKeyForServer, lastStatusBeforeDisconnect } = user;
    const status = (simple && lastStatusBeforeDisconnect?.name) || "online";
    return [serverName, account, authKeyForServer, { status, simple }];
  }

  /** Removes a client that never connected, without notifying the listeners of a close. */
  private forgetClient(): void {
    this.removeAllListeners();
    this.client = undefined;
    this.updateStatusFromClient();
  }

  async logout(): Promise<void> {
    const { client } = this;
    if (!client || !this.isConnected) {
      this.markClose();
      this.handleClose(undefined, "logout");
      return;
    }
    await this.uploadUserSettings().catch((error: unknown) =>
      console.warn("The settings were not saved on the server.", briefForLog(error)),
    );
    // The user may have logged in again in the meantime.
    if (this.client !== client) return;
    this.markClose();
    await this.send({ method: "userLogout", params: [true] });
  }

  protected override onClose(code?: number, reason?: string, unexpected?: boolean): void {
    this.stopPing();
    if (DEBUG_I) console.color("Socket Closed", "indigoBg", `${code} ${reason}`, "indigoPale");
    const { user } = this;
    if (user?.isOnline) {
      user.setLastStatusBeforeDisconnect(user.status);
      if (unexpected || reason === PING_TIMEOUT_CLOSE[1]) user.markDisconnect();
      else user.markUnverified();
    }
    this.attempt?.fail(createClosedError());
  }

  startPing(): void {
    this.stopPing();
    if (!this.pingInterval || !this.isConnected) return;
    this.pingTimer = setInterval(() => this.ping(), this.silenceAllowed / 2);
  }

  stopPing(): void {
    clearInterval(this.pingTimer);
    this.pingTimer = undefined;
  }

  private get silenceAllowed(): number {
    return typeof this.pingInterval === "number" ? this.pingInterval : PING_INTERVAL;
  }

  ping(): void {
    if (!this.isConnected) return;
    const silence = Date.now() - this.lastHandTime;
    if (silence > PING_TIMEOUT) {
      this.close(...PING_TIMEOUT_CLOSE);
      return;
    }
    // The system clock was set back, so the duration of the silence is unknown.
    if (silence < 0) this.lastHandTime = Date.now();
    if (silence >= 0 && silence < this.silenceAllowed) return;
    this.send("ping").catch((error: unknown) => console.warn(briefForLog(error)));
  }

  /** Sends the settings to the server, or only those that have changed. */
  async uploadUserSettings(onlyChanges = false): Promise<void> {
    const { user } = this;
    if (!user) return;
    if (!this.isConnected || !user.isOnline) {
      if (user.config.exportCloud(true)) {
        const { identify } = user;
        console.warn("Socket is disconnected, cannot upload user settings of", identify);
      }
      return;
    }
    // Before the first synchronisation, unchanged settings may only be defaults and must not
    // overwrite the server's copy.
    await this.sendSettings(user, onlyChanges || !this.hasSyncedSettings);
  }

  private async sendSettings(user: User, onlyChanges: boolean): Promise<void> {
    const upload = user.config.prepareUpload(onlyChanges);
    if (!upload) return;
    const { account } = user;
    await this.sendAndListen({ method: "userSyncSettings", params: [account, upload.settings] });
    upload.confirm();
  }

  /** Fetches settings that were changed on other devices, then sends local changes. */
  async syncUserSettings(): Promise<unknown> {
    const { user } = this;
    if (!user) return undefined;
    const { account, config: settings } = user;
    const reply = await this.sendAndListen({
      method: "userSyncSettings",
      params: [account, settings.hash],
    });
    if (this.user !== user) return reply;
    this.hasSyncedSettings = true;
    await this.sendSettings(user, true);
    return reply;
  }

  async changeUser(changes: Readonly<Record<string, unknown>>): Promise<unknown> {
    const account = this.user?.account;
    return this.sendAndListen({
      method: "userUpdate",
      params: [{ status: "", ...changes, account }],
    });
  }

  /** Returns whether the server has accepted the status. */
  async changeUserStatus(status: string): Promise<boolean> {
    try {
      await this.changeUser({ status });
      return true;
    } catch (error) {
      console.warn("The status could not be changed.", briefForLog(error));
      return false;
    }
  }

  async changeUserPassword(password: string): Promise<unknown> {
    const { user } = this;
    if (user?.ldap) throw new Error(lang.string("user.changePassword.notSupport"));
    const digest = md5(password);
    const reply = await this.changeUser({ password: digest });
    if (user && !user.hasAuthToken) {
      user.setPassword(digest);
      user.save();
    }
    return reply;
  }

  /** Subscribes to changes of these members. */
  subscribeUser(type: string, ids: readonly number[]): Promise<SocketMessage> {
    return this.send({ method: "userSubscribe", requestData: { type, objects: ids } });
  }
}

export const socket = new AppSocket();

/** For the developer console. */
Object.assign(globalThis, { $socket: socket });
