import type { IncomingMessage, ServerResponse } from "node:http";
import { gzipSync } from "node:zlib";
import type { Rule } from "./rules";

/** Responds to an HTTP request as a rule says. */
export async function misbehave(
  rule: Rule,
  request: IncomingMessage,
  response: ServerResponse,
  serve: () => Promise<void>,
): Promise<void> {
  if (rule.part === "request" || rule.do === "status" || rule.do === "fail") {
    if (rule.do === "delay") {
      await new Promise((resolve) => setTimeout(resolve, rule.milliseconds));
      return serve();
    }
    if (rule.do === "drop" || rule.do === "close") {
      request.socket.destroy();
      return;
    }
    request.resume();
    const body = rule.data === undefined ? "" : String(rule.data);
    const text = rule.do === "fail" ? JSON.stringify({ message: rule.message }) : body;
    response.writeHead(rule.code ?? 500).end(text);
    return;
  }
  const reply = new HeldReply(response);
  // Not awaited: it ends only after the response below was sent.
  serve().catch(() => request.socket.destroy());
  const { status, headers, body } = await reply.complete;
  switch (rule.do) {
    case "delay":
      await new Promise((resolve) => setTimeout(resolve, rule.milliseconds));
      return reply.send(status, headers, body);
    case "cut off":
      reply.write(status, headers, body.subarray(0, body.length >> 1));
      setTimeout(() => response.destroy(), 20);
      return;
    case "compressed": {
      const packed = gzipSync(body);
      const changed = { "content-encoding": "gzip", "content-length": packed.length };
      return reply.send(status, { ...headers, ...changed }, packed);
    }
    case "without length": {
      const { "content-length": _, ...others } = headers;
      return reply.send(status, { ...others, "transfer-encoding": "chunked" }, body);
    }
    case "data":
    case "raw": {
      const text = rule.do === "raw" ? String(rule.data) : JSON.stringify(rule.data);
      return reply.send(status, {}, Buffer.from(text));
    }
    default:
      request.socket.destroy();
  }
}

type Headers = Record<string, string | number>;

/** Holds a handler's response back, so that it can be changed before it is sent. */
class HeldReply {
  readonly complete: Promise<{ status: number; headers: Headers; body: Buffer }>;
  private readonly writeHead: ServerResponse["writeHead"];
  private readonly writeBody: ServerResponse["write"];
  private readonly end: ServerResponse["end"];

  constructor(response: ServerResponse) {
    this.writeHead = response.writeHead.bind(response);
    this.writeBody = response.write.bind(response);
    this.end = response.end.bind(response);
    let status = 200;
    let headers: Headers = {};
    const chunks: Buffer[] = [];
    const take = (chunk: unknown) => {
      if (typeof chunk === "string" || chunk instanceof Uint8Array) chunks.push(Buffer.from(chunk));
    };
    this.complete = new Promise((resolve) => {
      Object.assign(response, {
        writeHead(code: number, given: Headers = {}) {
          status = code;
          headers = given;
          return response;
        },
        write(chunk: unknown, ...rest: unknown[]) {
          take(chunk);
          const done = rest.at(-1);
          if (typeof done === "function") setImmediate(() => done());
          return true;
        },
        end(chunk: unknown) {
          take(chunk);
          resolve({ status, headers, body: Buffer.concat(chunks) });
          return response;
        },
      });
    });
  }

  write(status: number, headers: Headers, body: Buffer): void {
    this.writeHead(status, headers);
    this.writeBody(body);
  }

  send(status: number, headers: Headers, body: Buffer): void {
    this.writeHead(status, headers);
    this.end(body);
  }
}
