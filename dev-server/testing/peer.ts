import { createHash, randomUUID } from "node:crypto";
import type { Message } from "@dev-server/company/types";
import { API_SCHEME } from "@dev-server/wire/api-scheme";
import { decipher, encipher } from "@dev-server/wire/cipher";
import type { Answer } from "@dev-server/wire/envelope";
import { SchemeCoder } from "@dev-server/wire/scheme";
import { WebSocket } from "ws";

export interface PeerLogin {
  account: string;
  /** Plain text. */
  password?: string;
  /** Used instead of the password. */
  authToken?: string;
  ldap?: boolean;
  /** Two clients of one account need different devices, or the older one is logged out. */
  device?: string;
  serverName?: string;
  status?: string;
}

export interface ServerInfo {
  token: string;
  chatPort: number;
  enableClientAES: boolean;
  authToken?: string;
  authTokenAuthWindow: number;
  apiScheme?: unknown;
  serverTime: number;
  [field: string]: unknown;
}

const REPLY_WITHIN = 30_000;
const coder = new SchemeCoder(API_SCHEME);
const md5 = (text: string) => createHash("md5").update(text).digest("hex");

class RequestFailed extends Error {}

/** Makes the key for a login with a token. */
export function tokenKey(account: string, token: string, now: number, window: number): string {
  const proof = md5(`${account}${token}${Math.round(now / 1000 / window)}`);
  return `${proof}${md5(proof)}`;
}

export async function askServerInfo(address: string, login: PeerLogin, key: string) {
  const question = {
    method: "sysgetserverinfo",
    params: [login.serverName ?? "", login.account, key, ""],
    version: "8.0.0",
    device: login.device ?? "desktop",
    lang: "en",
  };
  return fetch(new URL("serverInfo", address), {
    method: "POST",
    body: `data=${JSON.stringify(question)}`,
    headers: { "content-type": "application/x-www-form-urlencoded; charset=UTF-8" },
  });
}

/** A minimal client, for the other person in a test. */
export class Peer {
  readonly received: Answer[] = [];
  id = 0;
  sessionID = "";
  closed?: { code: number };
  private readonly listeners = new Set<(message: Answer) => void>();

  private constructor(
    readonly account: string,
    readonly info: ServerInfo,
    private readonly device: string,
    private readonly socket: WebSocket,
  ) {
    socket.on("message", (frame: Buffer, isBinary: boolean) => {
      if (!isBinary) throw new Error("the server sent a text frame");
      const message = this.read(frame);
      this.received.push(message);
      for (const listener of [...this.listeners]) listener(message);
    });
    socket.on("close", (code) => {
      this.closed = { code };
    });
  }

  static async logIn(address: string, login: PeerLogin | string): Promise<Peer> {
    const about = typeof login === "string" ? { account: login } : login;
    const { account, password = "tavrix", authToken, ldap = false, serverName = "" } = about;
    const typed = ldap ? password : md5(password);
    const key = authToken ? tokenKey(account, authToken, Date.now(), 20) : typed;
    const response = await askServerInfo(address, about, key);
    if (!response.ok) {
      throw new RequestFailed(`status ${response.status}: ${await response.text()}`);
    }
    const info = (await response.json()) as ServerInfo;
    const url = new URL("ws", address);
    url.protocol = url.protocol.replace("http", "ws");
    url.port = String(info.chatPort);
    const socket = new WebSocket(url);
    await new Promise((resolve, reject) => socket.once("open", resolve).once("error", reject));
    const peer = new Peer(account, info, about.device ?? "desktop", socket);
    const newKey = info.authToken
      ? tokenKey(account, info.authToken, info.serverTime, info.authTokenAuthWindow)
      : key;
    const status = about.status ?? "online";
    const isReady = peer.next("chatgetlist");
    const person = await peer.ask("userlogin", [
      serverName,
      account,
      newKey,
      { status, simple: false },
    ]);
    peer.id = (person as { id: number }).id;
    await isReady;
    peer.sessionID = peer.received.find((m) => m.method === "syssessionid")?.sessionID ?? "";
    return peer;
  }

  /** Sends a request and returns the reply's data. A refusal rejects with the server's message. */
  async ask(method: string, params?: unknown, fields: object = {}): Promise<unknown> {
    return (await this.askWhole(method, params, fields)).data;
  }

  async askWhole(method: string, params?: unknown, fields: object = {}): Promise<Answer> {
    const rid = randomUUID();
    const reply = this.next((message) => message.rid === rid);
    reply.catch(() => {});
    this.tell(method, params, { rid, ...fields });
    const message = await reply;
    if (message.result === "fail") throw new RequestFailed(message.message);
    return message;
  }

  /** Sends a request without waiting for a reply. */
  tell(method: string, params?: unknown, fields: object = {}): void {
    const head = { version: "8.0.0", device: this.device, lang: "en", method, params };
    const request = { ...head, rid: randomUUID(), userID: this.id || undefined, ...fields };
    const text = this.info.apiScheme
      ? JSON.stringify(coder.encode(`${method}Request`, "requestPack", request, false))
      : JSON.stringify(request);
    const { token, enableClientAES } = this.info;
    this.socket.send(enableClientAES ? encipher(text, token) : Buffer.from(text));
  }

  /** Waits for the next push of this method, or for a message that passes a test. */
  next(wanted: string | ((message: Answer) => boolean), within = REPLY_WITHIN): Promise<Answer> {
    const isPush = (message: Answer) => message.method === wanted && !message.rid;
    const fits = typeof wanted === "string" ? isPush : wanted;
    return new Promise((resolve, reject) => {
      const done = () => {
        clearTimeout(timer);
        this.listeners.delete(listener);
        this.socket.off("close", closed);
      };
      const listener = (message: Answer) => {
        if (!fits(message)) return;
        done();
        resolve(message);
      };
      const fail = (why: string) => {
        done();
        reject(new Error(`${this.account} waited for ${String(wanted)}, but ${why}`));
      };
      const closed = () => fail("the connection closed");
      const timer = setTimeout(() => fail("nothing came"), within);
      this.listeners.add(listener);
      this.socket.once("close", closed);
    });
  }

  /** Sends a plain text and returns the stored message. `more` overrides its fields. */
  async say(cgid: string, content: string, more: Partial<Message> = {}): Promise<Message> {
    const message = this.message(cgid, content, more);
    const [stored] = (await this.ask("messagesend", [[message]])) as Message[];
    if (!stored) throw new Error("no message came back");
    return stored;
  }

  message(cgid: string, content: string, more: Partial<Message> = {}) {
    const head = { gid: randomUUID(), cgid, type: "normal", contentType: "plain", content };
    return { ...head, user: this.id, data: "", deleted: false, ...more };
  }

  /** Drops the connection, like a network failure. */
  cut(): void {
    this.socket.terminate();
  }

  async leave(): Promise<void> {
    if (this.closed) return;
    const closed = new Promise((resolve) => this.socket.once("close", resolve));
    this.socket.close();
    await closed;
  }

  private read(frame: Buffer): Answer {
    const { token, enableClientAES } = this.info;
    const text = enableClientAES ? decipher(frame, token) : frame.toString("utf8");
    if (text === undefined) throw new Error("a frame is not for this session");
    const value: unknown = JSON.parse(text);
    return (Array.isArray(value) ? coder.decode(value, "responsePack") : value) as Answer;
  }
}
