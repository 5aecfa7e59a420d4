/**
 * The server through which pages call the main process. It only listens on the loopback interface.
 * Every page gets its own secret key over the debugging protocol, so that no other program or web
 * page can connect.
 */
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { Duplex } from "node:stream";
import { type WebSocket, WebSocketServer } from "ws";
import {
  type DirectAnswer,
  largeData,
  type MainMessage,
  type PageMessage,
  sizeOf,
} from "./messages";
import { type Bytes, join, type Packed, pack, split, toBlocks, unpack } from "./values";

export const pageOrigin = "file://";

/** Handlers for the calls of a page. */
export interface PageCalls {
  invoke(channel: string, args: unknown[]): Promise<unknown>;
  send(channel: string, args: unknown[]): void;
  /** For synchronous calls, which block the page's thread. */
  sendSync(channel: string, args: unknown[]): Promise<unknown>;
}

/** The connection of one loaded page. A reloaded page gets a new one. */
export class PageLink {
  readonly key = randomBytes(24).toString("base64url");
  readonly #largeAnswers = new Map<string, Packed>();
  #socket: WebSocket | null = null;
  #waiting: Packed[] = [];
  #lastAnswer = 0;

  constructor(readonly calls: PageCalls) {}

  push(channel: string, ...args: unknown[]): void {
    this.#send(pack(["push", channel, ...args] satisfies MainMessage));
  }

  get isConnected(): boolean {
    return this.#socket !== null;
  }

  connect(socket: WebSocket): void {
    this.#socket = socket;
    socket.on("message", (data: Buffer, isBinary: boolean) => {
      try {
        this.#receive(isBinary ? split(copyBytes(data)) : { text: data.toString(), bytes: [] });
      } catch (error) {
        console.error("A page sent something unreadable:", error);
      }
    });
    // The page can be closed in the middle of a message.
    socket.on("error", () => {});
    const waiting = this.#waiting;
    this.#waiting = [];
    for (const message of waiting) this.#send(message);
  }

  close(): void {
    this.#socket?.terminate();
    this.#socket = null;
    this.#waiting = [];
    this.#largeAnswers.clear();
  }

  takeLargeAnswer(key: string): Packed | undefined {
    const answer = this.#largeAnswers.get(key);
    this.#largeAnswers.delete(key);
    return answer;
  }

  #send(message: Packed) {
    if (!this.#socket) this.#waiting.push(message);
    else this.#socket.send(message.bytes.length === 0 ? message.text : join(message));
  }

  #receive(packed: Packed) {
    const [kind, ...rest] = unpack(packed) as PageMessage;
    if (kind === "send") {
      const [channel, ...args] = rest as [string, ...unknown[]];
      this.calls.send(channel, args);
      return;
    }
    const [id, channel, ...args] = rest as [number, string, ...unknown[]];
    this.#answer(id, channel, args);
  }

  async #answer(id: number, channel: string, args: unknown[]) {
    try {
      const value = await this.calls.invoke(channel, args);
      const answer = pack(["answer", id, value] satisfies MainMessage);
      if (sizeOf(answer.bytes) < largeData) return this.#send(answer);
      const key = String(++this.#lastAnswer);
      this.#largeAnswers.set(key, pack(["answer", value] satisfies DirectAnswer));
      this.#send(pack(["fetch", id, key] satisfies MainMessage));
    } catch (error) {
      this.#send(pack(["failure", id, describeError(error)] satisfies MainMessage));
    }
  }
}

/** Browsers resolve all names below "localhost" to the loopback address. */
const pageHost = "_pages.localhost";

const describeError = (error: unknown): string => String(error);

function copyBytes(data: Buffer): Bytes {
  return new Uint8Array(data);
}

/** Reads a message directly into buffers of the right size, to avoid copying large data. */
async function readMessage(request: AsyncIterable<Buffer>): Promise<Packed> {
  const parts: Bytes[] = [];
  const length = new Uint8Array(4);
  let block = length;
  let filled = 0;
  for await (const data of request) {
    for (let at = 0; at < data.length; ) {
      const piece = data.subarray(at, at + block.length - filled);
      block.set(piece, filled);
      at += piece.length;
      filled += piece.length;
      if (filled < block.length) continue;
      filled = 0;
      if (block !== length) {
        block = length;
        continue;
      }
      const part = new Uint8Array(new DataView(length.buffer).getUint32(0));
      parts.push(part);
      if (part.length > 0) block = part;
    }
  }
  const [text, ...bytes] = parts;
  return { text: new TextDecoder().decode(text), bytes };
}

class PageServer {
  readonly #links = new Map<string, PageLink>();
  readonly #sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: 2 ** 30,
  });
  #port: Promise<number> | null = null;

  /** Creates the connection of a new page and its secret address. */
  async admit(calls: PageCalls): Promise<{ link: PageLink; address: string }> {
    this.#port ??= this.#listen();
    const link = new PageLink(calls);
    const address = `${pageHost}:${await this.#port}/${link.key}`;
    this.#links.set(link.key, link);
    return { link, address };
  }

  dismiss(link: PageLink): void {
    this.#links.delete(link.key);
    link.close();
  }

  async #listen() {
    const server = createServer((request, response) => {
      this.#handleRequest(request, response).catch((error) => {
        console.error("A page's request failed:", error);
        response.destroy();
      });
    });
    server.on("upgrade", (request, socket, head) => this.#handleUpgrade(request, socket, head));
    server.listen(0, "127.0.0.1");
    await once(server, "listening");
    // The server doesn't keep the process running.
    server.unref();
    return (server.address() as AddressInfo).port;
  }

  /** Finds the page that sent a request by its key, and checks the origin. */
  #identify(request: IncomingMessage): { link: PageLink; path: string[] } | null {
    const [, key = "", ...path] = (request.url ?? "").split("/");
    const link = this.#links.get(key);
    const { origin } = request.headers;
    if (link && origin === pageOrigin) return { link, path };
    const reason = link ? `the origin ${origin} isn't ours` : "it has no valid key";
    console.warn(`>> Refused a stranger on the page channel: ${reason}.`);
    return null;
  }

  #handleUpgrade(request: IncomingMessage, socket: Duplex, head: Buffer) {
    const caller = this.#identify(request);
    if (!caller || caller.link.isConnected) {
      socket.end("HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n");
      return;
    }
    this.#sockets.handleUpgrade(request, socket, head, (opened) => caller.link.connect(opened));
  }

  async #handleRequest(request: IncomingMessage, response: ServerResponse) {
    const caller = this.#identify(request);
    if (!caller) {
      response.writeHead(403).end();
      return;
    }
    const { link, path } = caller;
    const [action, key = ""] = path;
    response.setHeader("Access-Control-Allow-Origin", pageOrigin);
    response.setHeader("Cache-Control", "no-store");
    if (action === "large") {
      const answer = link.takeLargeAnswer(key);
      if (answer) sendBlocks(response, answer);
      else response.writeHead(404).end();
      return;
    }
    const [channel, ...args] = unpack(await readMessage(request)) as [string, ...unknown[]];
    if (action === "invoke") {
      sendBlocks(response, await answerDirectly(() => link.calls.invoke(channel, args)));
      return;
    }
    // Synchronous requests can only receive text.
    const answer = await answerDirectly(() => link.calls.sendSync(channel, args));
    response.setHeader("Content-Type", "text/plain; charset=utf-8");
    response.end(
      answer.bytes.length === 0
        ? answer.text
        : `b${Buffer.from(join(answer).buffer).toString("base64")}`,
    );
  }
}

async function answerDirectly(call: () => Promise<unknown>): Promise<Packed> {
  try {
    return pack(["answer", await call()] satisfies DirectAnswer);
  } catch (error) {
    return pack(["failure", describeError(error)] satisfies DirectAnswer);
  }
}

/** Writes the blocks separately, because joining them would copy large data. */
function sendBlocks(response: ServerResponse, answer: Packed) {
  const blocks = toBlocks(answer);
  response.setHeader("Content-Length", sizeOf(blocks));
  for (const block of blocks) response.write(block);
  response.end();
}

export const pageServer = new PageServer();
