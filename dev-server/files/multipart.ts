import type { IncomingMessage } from "node:http";

export interface Part {
  name: string;
  fileName?: string;
  type: string;
  /** Read this to the end before requesting the next part. */
  body: AsyncIterable<Buffer>;
}

export class BadForm extends Error {}

const HEAD_LIMIT = 16 * 1024;

/** Streams the parts of a multipart form, whatever their size. */
export async function* readForm(request: IncomingMessage): AsyncGenerator<Part> {
  const boundary = /boundary="?([^";]+)"?/.exec(request.headers["content-type"] ?? "")?.[1];
  if (!boundary) throw new BadForm("the form has no boundary");
  const source = new Source(request, Buffer.from(`\r\n--${boundary}`));
  for await (const _ of source.untilBoundary()) {
    // Skips the preamble.
  }
  while (!(await source.isAtEnd())) {
    const head = await source.readHead();
    const disposition = /^content-disposition:(.*)$/im.exec(head)?.[1] ?? "";
    yield {
      name: /\bname="([^"]*)"/.exec(disposition)?.[1] ?? "",
      fileName: /filename="([^"]*)"/.exec(disposition)?.[1],
      type: /^content-type:\s*(\S+)/im.exec(head)?.[1] ?? "",
      body: source.untilBoundary(),
    };
  }
}

class Source {
  // All boundaries but the first follow a line break, so the first one gets one here.
  private rest: Buffer = Buffer.from("\r\n");
  private readonly chunks: AsyncIterator<Buffer>;

  constructor(
    request: IncomingMessage,
    private readonly boundary: Buffer,
  ) {
    this.chunks = request[Symbol.asyncIterator]();
  }

  async *untilBoundary(): AsyncGenerator<Buffer> {
    for (;;) {
      const at = this.rest.indexOf(this.boundary);
      if (at >= 0) {
        const last = this.rest.subarray(0, at);
        this.rest = this.rest.subarray(at + this.boundary.length);
        if (last.length > 0) yield last;
        return;
      }
      // A boundary can be split between two chunks.
      const sure = this.rest.length - this.boundary.length + 1;
      if (sure > 0) {
        yield this.rest.subarray(0, sure);
        this.rest = this.rest.subarray(sure);
      }
      await this.more();
    }
  }

  async isAtEnd(): Promise<boolean> {
    while (this.rest.length < 2) await this.more();
    return this.rest.subarray(0, 2).toString() === "--";
  }

  async readHead(): Promise<string> {
    for (;;) {
      const at = this.rest.indexOf("\r\n\r\n");
      if (at >= 0) {
        const head = this.rest.subarray(0, at).toString("utf8");
        this.rest = this.rest.subarray(at + 4);
        return head;
      }
      if (this.rest.length > HEAD_LIMIT) throw new BadForm("the head of a part is too long");
      await this.more();
    }
  }

  private async more(): Promise<void> {
    const { done, value } = await this.chunks.next();
    if (done) throw new BadForm("the form ends too early");
    this.rest = this.rest.length === 0 ? value : Buffer.concat([this.rest, value]);
  }
}
