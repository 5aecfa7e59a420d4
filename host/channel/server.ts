/**
 * The pages' way to the main process: a server on this machine's loopback address. Each page has a
 * key of its own, which it gets through the browser's debugging pipe and nowhere else, so that no
 * other program, site or page can speak here.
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

/** Answers what a page calls. */
export interface PageCalls {
  invoke(channel: string, args: unknown[]): Promise<unknown>;
  send(channel: string, args: unknown[]): void;
  /** For a page that waits: its thread stands still meanwhile. */
  sendSync(channel: string, args: unknown[]): Promise<unknown>;
}

/** One loaded page. A reload makes a new one. */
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
    // A page that goes away in the middle of a message is no fault.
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

/** The browser takes every name below "localhost" for this machine. */
const pageHost = "_pages.localhost";

const describeError = (error: unknown): string => String(error);

function copyBytes(data: Buffer): Bytes {
  return new Uint8Array(data);
}

/** Puts each part of a message where it stays while it still arrives: large data isn't copied again. */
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

  /** Gives a new page its link, and the address that only this page knows. */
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
    // The windows keep the program running, not the server.
    server.unref();
    return (server.address() as AddressInfo).port;
  }

  /** Finds the page that asks, by its key and by the origin that the browser vouches for. */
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
    // A page that waits can only read text.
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

/** Writes the blocks one after the other instead of joining them first: they can be large. */
function sendBlocks(response: ServerResponse, answer: Packed) {
  const blocks = toBlocks(answer);
  response.setHeader("Content-Length", sizeOf(blocks));
  for (const block of blocks) response.write(block);
  response.end();
}

export const pageServer = new PageServer();
