/**
 * Limits the length of pictures from the web, and the number of their frames. While a picture
 * arrives, the browser decodes it again and again from its start, so one without an end would block
 * the page.
 */
import type { EngineSession } from "./engine/connection";
import type { Header, PausedRequest } from "./engine/protocol";

/** In bytes. */
const MAX_LENGTH = 50_000_000;
/** Shorter pictures can't have enough frames to block the page. */
const MAX_UNCHECKED_LENGTH = 200_000;
const MAX_FRAMES = 5000;
/** Start of each frame, by the first bytes of the picture. */
const FRAME_STARTS = { GIF8: "\0,", "\x89PNG": "fcTL", RIFF: "ANMF" };
/** For all pictures that are read at the same time. */
const MAX_MEMORY = 300_000_000;
/** The browser's windows don't respond while it sends a piece. */
const PIECE_LENGTH = 50_000;

function readHeader({ responseHeaders = [] }: PausedRequest, name: string): string | undefined {
  return responseHeaders.find((header) => header.name.toLowerCase() === name)?.value;
}

/** Returns the announced length, or null if there is none. */
function readLength(response: PausedRequest): number | null {
  const length = readHeader(response, "content-length") ?? "";
  const isCompressed = readHeader(response, "content-encoding") !== undefined;
  return /^\d+$/.test(length) && !isCompressed ? Number(length) : null;
}

/** Whether the browser would accept more than `MAX_UNCHECKED_LENGTH` bytes. */
export function mayBlockPage(response: PausedRequest): boolean {
  const length = readLength(response);
  if (length === null || length > MAX_UNCHECKED_LENGTH) return true;
  // Chunked responses and those of HTTP/2, which have no status text, can exceed their length.
  return readHeader(response, "transfer-encoding") !== undefined || !response.responseStatusText;
}

function hasTooManyFrames(picture: Buffer): boolean {
  const format = picture.toString("latin1", 0, 4);
  const frameStart = Object.entries(FRAME_STARTS).find(([start]) => start === format)?.[1];
  if (!frameStart) return false;
  let frames = 0;
  for (let at = picture.indexOf(frameStart); at >= 0; at = picture.indexOf(frameStart, at + 1)) {
    if (++frames > MAX_FRAMES) return true;
  }
  return false;
}

let running = 0;

/** Returns null if the body is too long. */
async function readBody(session: EngineSession, handle: string): Promise<Buffer | null> {
  const pieces: Buffer[] = [];
  let length = 0;
  running++;
  try {
    while (length <= Math.min(MAX_LENGTH, MAX_MEMORY / running)) {
      const read = await session.send("IO.read", { handle, size: PIECE_LENGTH });
      const piece = Buffer.from(read.data, read.base64Encoded ? "base64" : "utf8");
      pieces.push(piece);
      length += piece.length;
      if (read.eof) return Buffer.concat(pieces);
    }
    return null;
  } finally {
    running--;
    session.send("IO.close", { handle }).catch(() => {});
  }
}

/**
 * Passes a picture on to the page once it is complete, or fails its request if it would block the
 * page. Returns false for redirects, which have no body.
 */
export async function deliverPicture(
  session: EngineSession,
  paused: PausedRequest,
  response: { responseCode: number; responseHeaders: Header[] },
): Promise<boolean> {
  const { requestId } = paused;
  const taken = await session
    .send("Fetch.takeResponseBodyAsStream", { requestId })
    .catch(() => null);
  if (!taken) return false;
  const content = await readBody(session, taken.stream);
  // After a lost connection, the body is shorter than announced.
  if (content && content.length >= (readLength(paused) ?? 0) && !hasTooManyFrames(content)) {
    const body = content.toString("base64");
    await session.send("Fetch.fulfillRequest", { requestId, ...response, body });
  } else await session.send("Fetch.failRequest", { requestId, errorReason: "Failed" });
  return true;
}
