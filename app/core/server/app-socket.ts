/** The page's connection to the chat server: requests find their replies, pushes their handlers. */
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
import { type AnswerTest, createTimeoutError, type Wait, waitForReply } from "./reply-wait";
import { decodeSocketMessage, encodeSocketMessage } from "./server-api-optimization";
import { SocketLog } from "./socket-log";
import { type MessageFields, SocketMessage } from "./socket-message";

export type { AnswerTest } from "./reply-wait";

/** What it answers is what the caller gets who waits for this method. */
export type SocketHandler = (message: SocketMessage, socket: AppSocket) => unknown;

/** By method. A text names another method whose handler does it. */
export type SocketHandlers = Readonly<Record<string, SocketHandler | string>>;

export type MessageInput = SocketMessage | string | MessageFields;

export interface LoginOptions extends Partial<SocketOptions> {
  /** After so much silence the server is asked whether it is there; false never asks. */
  readonly pingInterval?: boolean | number;
}

const PING_INTERVAL = 60_000;
const PING_TIMEOUT = 120_000;
const PING_TIMEOUT_CLOSE = [4000, "PING_TIMEOUT"] as const;

/** Messages that came while a login was running, each at its place. */
interface WaitingMessages {
  userlogin?: SocketMessage;
  syssessionid?: SocketMessage;
  readonly others: SocketMessage[];
}

/** A login on its way: from the opening of its connection to the server's answer. */
interface LoginAttempt {
  waitingMessages?: WaitingMessages;
  fail(error: unknown): void;
}

/** People read the server's own words, where it has any. */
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

  /** Of the login that runs or ran last. */
  loginRid = "";
  /** By the wall clock, so that a machine's sleep counts as silence. */
  private lastHandTime = 0;
  private pingInterval: boolean | number = false;
  private pingTimer: ReturnType<typeof setInterval> | undefined;
  private attempt: LoginAttempt | undefined;
  /** The server has told its copy of the settings since this login. */
  private hasSyncedSettings = false;
  private readonly handlers = new Map<string, SocketHandler | string>();
  private log = new SocketLog();

  get isLogging(): boolean {
    return this.attempt !== undefined;
  }

  // Handlers

  setHandler(name: string, handler: SocketHandler | string): void {
    const method = name.toLowerCase();
    if (this.handlers.has(method)) {
      console.warn(`Warning: Socket message handler named "${name}" already exists.`);
    }
    this.handlers.set(method, handler);
  }

  /** Returns how to unset them. */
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

  // Requests

  /** Resolves once the request is written; nobody waits for its reply. */
  override async send(value: MessageInput): Promise<SocketMessage> {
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
   * Resolves with what the reply's handler answers, or with the whole reply.
   *
   * @param isAnswer tells the reply from news of the same method, when it lacks the request's id
   */
  async sendAndListen(
    value: MessageInput,
    wantWholeMessage: true,
    isAnswer?: AnswerTest,
  ): Promise<SocketMessage>;
  async sendAndListen(
    value: MessageInput,
    wantWholeMessage?: boolean,
    isAnswer?: AnswerTest,
  ): Promise<unknown>;
  async sendAndListen(
    value: MessageInput,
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

  /** News of a colleague is not the answer to a change of one's own. */
  private readonly concernsMe: AnswerTest = ({ method, data }) => {
    const about = method.toLowerCase() === "userupdate" && isRecord(data) ? data.id : undefined;
    return !about || about === this.user?.id;
  };

  // Messages from the server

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
    if (waitingMessages) this.hold(message, waitingMessages);
    else this.handleMessage(message);
  }

  /** What comes before the server has accepted the login would find nobody's stores. */
  private hold(message: SocketMessage, waiting: WaitingMessages): void {
    const method = message.method.toLowerCase();
    if (method === "userlogin" && message.rid === this.loginRid) waiting.userlogin = message;
    else if (method === "syssessionid") waiting.syssessionid = message;
    else waiting.others.push(message);
    const { userlogin, syssessionid, others } = waiting;
    const isComplete = userlogin && (syssessionid || !userlogin.isSuccess);
    if (!isComplete) return;
    if (this.attempt) this.attempt.waitingMessages = undefined;
    for (const next of [userlogin, syssessionid, ...others]) if (next) this.handleMessage(next);
  }

  /** A handler that fails costs only those who wait for its answer. */
  private handleMessage(message: SocketMessage): void {
    const { apiName, isSuccess } = message;
    const entry = this.getHandler(message.method);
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

  // Login and logout

  /** Opens a connection for a user, ends the present one, and resolves once the server accepts. */
  async login(
    user: User | undefined = this.user,
    { pingInterval = true, ...options }: LoginOptions = {},
    simple = false,
  ): Promise<User> {
    PERF_MARK("socketLoginBegin");
    if (!user) throw new Error("User is not defined.");
    this.attempt?.fail(createClosedError());
    // Whoever had the present connection is told of its end, not the user who comes now.
    this.close(1000, "Normal Closure From Init");
    this.user = user;
    this.pingInterval = pingInterval;
    this.loginRid = `login_${config.system.device || "desktop"}_${user.account}`;
    user.loginError = undefined;
    let wait: Wait | undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let attempt: LoginAttempt | undefined;
    try {
      const isAccepted = await new Promise<unknown>((resolve, reject) => {
        attempt = { waitingMessages: { others: [] }, fail: reject };
        this.attempt = attempt;
        timer = setTimeout(
          () => reject(createTimeoutError("userlogin")),
          config.system["socket.timeout"],
        );
        this.init(user.socketUrl, {
          userToken: user.token,
          cipherIV: user.cipherIV,
          encryptEnable: user.enableClientAES,
          onConnect: () => {
            clearTimeout(timer);
            wait = this.ask(
              SocketMessage.create({
                method: "userLogin",
                params: this.buildLoginParams(user, simple),
                rid: this.loginRid,
              }),
            );
            wait.reply.then(resolve, reject);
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
      wait?.cancel(error);
      if (this.attempt === attempt) {
        this.attempt = undefined;
        // A late answer must not log anybody in.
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

  /** A connection that never opened has no end to tell of. */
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
    // Somebody may have logged in again meanwhile.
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

  // Heartbeat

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
    // The clock was set back: how long it has been silent is unknown.
    if (silence < 0) this.lastHandTime = Date.now();
    if (silence >= 0 && silence < this.silenceAllowed) return;
    this.send("ping").catch((error: unknown) => console.warn(briefForLog(error)));
  }

  // What the server keeps of the user

  /** Sends the settings, or only what the server doesn't have yet. */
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
    // Until the server has told its copy, these may be no more than the defaults.
    await this.sendSettings(user, onlyChanges || !this.hasSyncedSettings);
  }

  private async sendSettings(user: User, onlyChanges: boolean): Promise<void> {
    const upload = user.config.prepareUpload(onlyChanges);
    if (!upload) return;
    const params = [user.account, upload.settings];
    await this.sendAndListen({ method: "usersyncsettings", params });
    upload.confirm();
  }

  /** Gets what other clients of the account have changed, then sends what was changed here. */
  async syncUserSettings(): Promise<unknown> {
    const { user } = this;
    if (!user) return undefined;
    const params = [user.account, user.config.hash];
    const reply = await this.sendAndListen({ method: "usersyncsettings", params });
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

  /** Whether the server has taken it over. */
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

  /** Asks to be told what happens to these members. */
  subscribeUser(type: string, ids: readonly number[]): Promise<SocketMessage> {
    return this.send({ method: "usersubscribe", requestData: { type, objects: ids } });
  }
}

export const socket = new AppSocket();

/** For the developer console. */
Object.assign(globalThis, { $socket: socket });
