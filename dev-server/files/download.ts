import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { Context } from "@dev-server/context";
import { findFile, type KnownFile, mayHaveFile } from "./access";
import { mediaType } from "./media-types";
import { attachmentBytes } from "./pictures";

const THUMBNAIL = "thumb_";

export interface Bytes {
  size: number;
  read(from: number, to: number): Readable;
}

export async function answerDownload(
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
): Promise<void> {
  const asked = (name: string) => url.searchParams.get(name) ?? "";
  const fileName = asked("fileName");
  const person = Number(asked("gid"));
  const id = Number(asked("id"));
  const session = context.sessions.ofDownload(person, fileName, asked("sid"));
  const file = Number.isSafeInteger(id) ? findFile(context, id) : undefined;
  if (!session || (file && !mayHaveFile(context, person, id))) {
    response.writeHead(403).end();
    return;
  }
  const isThumbnail = fileName === `${THUMBNAIL}${file?.name}`;
  const isNamedRight = isThumbnail || fileName === file?.name;
  const bytes = file && isNamedRight ? await bytesOf(context, file, isThumbnail) : undefined;
  if (!file || !bytes) {
    response.writeHead(404).end();
    return;
  }
  const isPreview = asked("preview") === "1";
  const named = `filename*=UTF-8''${encodeURIComponent(file.name)}`;
  await sendBytes(request, response, bytes, isPreview, {
    "content-type": isPreview
      ? mediaType(isThumbnail ? ".png" : file.name)
      : "application/octet-stream",
    "content-disposition": `${isPreview ? "inline" : "attachment"}; ${named}`,
  });
}

/** Sends the whole file, or the requested range if `inRanges` allows it. */
export async function sendBytes(
  request: IncomingMessage,
  response: ServerResponse,
  bytes: Bytes,
  inRanges: boolean,
  headers: Record<string, string>,
): Promise<void> {
  const range = inRanges ? readRange(request.headers.range, bytes.size) : undefined;
  if (range === "unsatisfiable") {
    response.writeHead(416, { "content-range": `bytes */${bytes.size}` }).end();
    return;
  }
  const [from, to] = range ?? [0, bytes.size - 1];
  response.writeHead(range ? 206 : 200, {
    ...headers,
    "content-length": to - from + 1,
    ...(inRanges && { "accept-ranges": "bytes" }),
    ...(range && { "content-range": `bytes ${from}-${to}/${bytes.size}` }),
  });
  if (bytes.size === 0) response.end();
  else await pipeline(bytes.read(from, to), response).catch(() => response.destroy());
}

export function inMemory(buffer: Buffer): Bytes {
  return {
    size: buffer.length,
    read: (from, to) => Readable.from([buffer.subarray(from, to + 1)]),
  };
}

export async function onDisk(path: string): Promise<Bytes | undefined> {
  const found = await stat(path).catch(() => undefined);
  return (
    found && { size: found.size, read: (start, end) => createReadStream(path, { start, end }) }
  );
}

async function bytesOf(
  { files }: Context,
  { id, attachment }: KnownFile,
  isThumbnail: boolean,
): Promise<Bytes | undefined> {
  if (attachment) {
    const drawn = await attachmentBytes(attachment, id, isThumbnail);
    return drawn && inMemory(drawn);
  }
  return onDisk(files.pathOf(id, isThumbnail));
}

function readRange(header: string | undefined, size: number) {
  const [, first = "", last = ""] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? [];
  if (first === "" && last === "") return undefined;
  const from = first === "" ? Math.max(0, size - Number(last)) : Number(first);
  const to = first === "" || last === "" ? size - 1 : Math.min(Number(last), size - 1);
  return from > to ? "unsatisfiable" : ([from, to] as const);
}
