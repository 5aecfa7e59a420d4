import type { WebSocket } from "ws";
import { API_SCHEME } from "./api-scheme";
import { decipher, encipher } from "./cipher";
import type { Answer } from "./envelope";
import { SchemeCoder } from "./scheme";

const coder = new SchemeCoder(API_SCHEME);

export interface FrameFormat {
  cipher: boolean;
  scheme: boolean;
}

/** Returns undefined if the frame can't be decoded with this session token. */
export function readFrame(frame: Uint8Array, token: string, format: FrameFormat): unknown {
  const text = format.cipher ? decipher(frame, token) : Buffer.from(frame).toString("utf8");
  if (text === undefined) return undefined;
  const value = parse(text) ?? parse(text.slice(text.indexOf("[")));
  try {
    return Array.isArray(value) ? readCompact(value) : value;
  } catch {
    return undefined;
  }
}

/** Missing fields of a compact request arrive as null. */
function readCompact(value: readonly unknown[]): unknown {
  const request = coder.decode(value, "requestPack");
  if (typeof request !== "object" || request === null) return request;
  return Object.fromEntries(Object.entries(request).filter(([, field]) => field !== null));
}

export function writeText(answer: Answer, format: FrameFormat): string {
  // Refusals are sent as plain objects, which clients with a scheme must understand, too.
  if (!format.scheme || answer.result === "fail") return JSON.stringify(answer);
  const byIndex = answer.rid !== undefined;
  return JSON.stringify(coder.encode(`${answer.method}Response`, "responsePack", answer, byIndex));
}

/** Clients only read binary frames. */
export function sendText(socket: WebSocket, text: string, token: string, format: FrameFormat) {
  socket.send(format.cipher ? encipher(text, token) : Buffer.from(text), { binary: true });
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
