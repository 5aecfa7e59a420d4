/**
 * Shows files (`file:`) in embedded pages. In a frame, such a page would have the origin of the
 * application's own pages or, kept apart from them, neither scripts nor pictures. So the frame loads
 * it from a web address, and the requests are answered from the disk. The application only sees the
 * addresses of the files.
 */
import { createHash } from "node:crypto";
import { type FileHandle, open, stat } from "node:fs/promises";
import { extname } from "node:path";
import { fileURLToPath } from "node:url";
import type { StoredResponse } from "./document-requests";

/** Types that the browser can't recognise by the content, or only uses when they are declared. */
const TYPES: Readonly<Record<string, string>> = {
  ".css": "text/css",
  ".htm": "text/html",
  ".html": "text/html",
  ".js": "text/javascript",
  ".json": "application/json",
  ".md": "text/plain",
  ".mjs": "text/javascript",
  ".pdf": "application/pdf",
  ".svg": "image/svg+xml",
  ".txt": "text/plain",
  ".wasm": "application/wasm",
  ".xhtml": "application/xhtml+xml",
  ".xml": "text/xml",
};

/** Sounds and films are requested in parts, so that they needn't fit into the memory. */
const PART_SIZE = 4 * 1024 * 1024;

interface Part {
  start: number;
  end: number;
}

/** Returns null for requests of the whole file. */
function readRange(range: string, size: number): Part | null {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? [];
  if (first === undefined) return null;
  const start = Number(first);
  return { start, end: Math.min(last ? Number(last) + 1 : size, start + PART_SIZE, size) };
}

async function readPart(file: FileHandle, { start, end }: Part): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(end - start), 0, end - start, start);
  return buffer.subarray(0, bytesRead);
}

/**
 * @param range is the header of a request for a part
 * @throws if there is no such file
 */
export async function readFileResponse(url: string, range = ""): Promise<StoredResponse> {
  const path = fileURLToPath(url);
  const facts = await stat(path);
  // Opening a pipe would wait for its other end.
  if (!facts.isFile()) throw new Error(`This is no file: ${path}`);
  const file = await open(path);
  try {
    const type = TYPES[extname(path).toLowerCase()];
    const responseHeaders = [
      { name: "Accept-Ranges", value: "bytes" },
      { name: "Cache-Control", value: "no-cache" },
      ...(type ? [{ name: "Content-Type", value: type }] : []),
    ];
    const part = readRange(range, facts.size);
    if (!part) {
      const body = (await file.readFile()).toString("base64");
      return { responseCode: 200, responseHeaders, body };
    }
    if (part.start >= part.end) return { responseCode: 416, responseHeaders, body: "" };
    const value = `bytes ${part.start}-${part.end - 1}/${facts.size}`;
    responseHeaders.push({ name: "Content-Range", value });
    return {
      responseCode: 206,
      responseHeaders,
      body: (await readPart(file, part)).toString("base64"),
    };
  } finally {
    await file.close();
  }
}

export const isFileAddress = (url: string): boolean =>
  URL.canParse(url) && new URL(url).protocol === "file:";

export class FileSite {
  /** Only answered here: the browser never connects to this port. */
  readonly origin: string;

  /** @param partition names the session. Each has an origin, and thereby storage, of its own. */
  constructor(partition: string) {
    const name = createHash("sha256").update(partition).digest("hex").slice(0, 32);
    this.origin = `http://${name}.localhost:9`;
  }

  /** Returns the address under which the frame shows a file, or any other address unchanged. */
  toFrameAddress(url: string): string {
    if (!isFileAddress(url)) return url;
    const { pathname, search, hash } = new URL(url);
    return this.origin + pathname + search + hash;
  }

  /** Reverses `toFrameAddress`. */
  toFileAddress(url: string): string {
    return url.startsWith(`${this.origin}/`) ? `file://${url.slice(this.origin.length)}` : url;
  }
}
