import { type WebSocket, WebSocketServer } from "ws";
import type { Connection } from "./connections";
import type { Context } from "./context";
import type { Rule } from "./control/rules";
import type { Session } from "./login/sessions";
import { logIn, logOut } from "./login/socket-login";
import { answer } from "./methods";
import { type Answer, BadRequest, type Request, readRequest } from "./wire/envelope";
import { type FrameFormat, readFrame, sendText, writeText } from "./wire/socket";

const LOOKS_FOR_DEAD_ONES = 30_000;
const LARGEST_FRAME = 32 * 1024 * 1024;

export function createSocketServer(context: Context): WebSocketServer {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: LARGEST_FRAME });
  const answering = new WeakSet<WebSocket>();
  sockets.on("connection", (socket) => {
    answering.add(socket);
    socket.on("pong", () => answering.add(socket));
    socket.on("error", () => socket.terminate());
    new SocketConnection(context, socket);
  });
  const timer = setInterval(() => {
    for (const socket of sockets.clients) {
      if (!answering.delete(socket)) socket.terminate();
      else socket.ping();
    }
  }, LOOKS_FOR_DEAD_ONES);
  sockets.on("close", () => clearInterval(timer));
  return sockets;
}

/** A client's WebSocket: decodes and runs its requests, and sends replies and pushes. */
class SocketConnection implements Connection {
  status = "online";
  readonly subscriptions = new Set<number>();
  heard: number | undefined;
  caughtUp = false;
  account = "";
  private taken?: Session;
  private isLoggedIn = false;
  private readonly format: FrameFormat;

  constructor(
    private readonly context: Context,
    private readonly socket: WebSocket,
  ) {
    this.format = context.options;
    socket.on("message", (frame: Buffer) => this.receive(frame));
    socket.on("close", () => this.ended());
  }

  get session(): Session {
    if (!this.taken) throw new Error("nobody has logged in on this socket");
    return this.taken;
  }

  send(message: Answer): void {
    const part = message.rid === undefined ? "push" : "reply";
    const rule = this.context.control.rules.take(part, message.method, this.account);
    if (rule) this.misbehave(rule, message);
    else this.write(writeOnce(message, this.format));
  }

  close(delay = 0): void {
    if (delay === 0) this.socket.close();
    else setTimeout(() => this.socket.close(), delay).unref();
  }

  cut(): void {
    this.socket.terminate();
  }

  private receive(frame: Buffer): void {
    const value = this.taken
      ? readFrame(frame, this.taken.token, this.format)
      : this.readFirst(frame);
    try {
      if (value === undefined) throw new BadRequest("a frame can't be read");
      this.handle(readRequest(value));
    } catch (error) {
      if (!(error instanceof BadRequest)) throw error;
      this.context.control.noteFault({
        account: this.account,
        method: "",
        problem: error.message,
      });
      if (!this.isLoggedIn) this.socket.close();
    }
  }

  /**
   * The address doesn't identify the client: its session is the one whose token decrypts this
   * frame.
   */
  private readFirst(frame: Buffer): unknown {
    const { sessions, store } = this.context;
    for (const session of sessions.waiting()) {
      const value = readFrame(frame, session.token, this.format);
      if (value === undefined) continue;
      const login = (value as { params?: unknown[] }).params?.[1];
      const person = typeof login === "string" ? store.personByLogin(login) : undefined;
      if (person?.id !== session.person) continue;
      session.taken = true;
      session.connected = true;
      this.taken = session;
      this.account = person.account;
      this.heard = store.positionOf(person.id, session.device);
      return value;
    }
    return undefined;
  }

  private handle(request: Request): void {
    const { control } = this.context;
    const { method, params } = request;
    control.noteRequest({ account: this.account, device: request.device, method, params });
    const rule = control.rules.take("request", method, this.account);
    if (rule) this.misbehaveOn(rule, request);
    else this.serve(request);
  }

  private serve(request: Request): void {
    if (this.socket.readyState !== this.socket.OPEN) return; // after a delay
    if (!this.isLoggedIn) {
      if (request.method !== "userlogin") throw new BadRequest("the first request is a login");
      this.isLoggedIn = logIn(this.context, this, request);
    } else if (request.method === "userlogout") {
      this.close();
    } else if (request.method === "ping") {
      this.send({ method: "ping", rid: request.rid, result: "success" });
    } else {
      const reply = answer(this.context, this, request);
      if (reply) this.send(reply);
    }
  }

  private ended(): void {
    if (!this.taken) return;
    this.context.sessions.lostSocket(this.taken);
    if (this.isLoggedIn) logOut(this.context, this);
    this.isLoggedIn = false;
  }

  private write(text: string): void {
    if (this.socket.readyState !== this.socket.OPEN) return;
    sendText(this.socket, text, this.session.token, this.format);
  }

  private misbehaveOn(rule: Rule, request: Request): void {
    const { method, rid } = request;
    if (rule.do === "delay") setTimeout(() => this.serve(request), rule.milliseconds);
    else if (rule.do === "fail") {
      this.write(writeText({ method, rid, result: "fail", message: rule.message }, this.format));
    } else if (rule.do === "close") this.socket.close(rule.code ?? 1011);
    else if (rule.do === "double") {
      this.serve(request);
      this.serve(request);
    } else if (rule.do !== "drop") throw new Error(`a request can't be told to "${rule.do}"`);
  }

  private misbehave(rule: Rule, message: Answer): void {
    const text = writeText(message, this.format);
    const { method, rid } = message;
    if (rule.do === "delay") setTimeout(() => this.write(text), rule.milliseconds);
    else if (rule.do === "double") {
      this.write(text);
      this.write(text);
    } else if (rule.do === "fail") {
      this.write(writeText({ method, rid, result: "fail", message: rule.message }, this.format));
    } else if (rule.do === "close") this.socket.close(rule.code ?? 1011);
    else if (rule.do === "no rid") {
      this.write(writeText({ ...message, rid: undefined }, this.format));
    } else if (rule.do === "data") {
      this.write(writeText({ ...message, data: rule.data }, this.format));
    } else if (rule.do === "raw") this.socket.send(Buffer.from(String(rule.data)));
    else if (rule.do !== "drop") throw new Error(`a message can't be told to "${rule.do}"`);
  }
}

let lastMessage: Answer | undefined;
let lastText = "";
let lastScheme = false;

/** Caches the last encoded message, since one push often goes to many clients. */
function writeOnce(message: Answer, format: FrameFormat): string {
  if (message !== lastMessage || format.scheme !== lastScheme) {
    lastText = writeText(message, format);
    lastMessage = message;
    lastScheme = format.scheme;
  }
  return lastText;
}
