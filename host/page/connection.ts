/** The page's connection to the main process. */
import {
  type DirectAnswer,
  type Greeting,
  greetingAddress,
  largeData,
  type MainMessage,
  type PageMessage,
  sizeOf,
} from "@host/channel/messages";
import { join, type Packed, pack, split, toBlocks, unpack } from "@host/channel/values";

declare global {
  interface Uint8ArrayConstructor {
    fromBase64(text: string): Uint8Array<ArrayBuffer>;
  }
}

/** The main process intercepts this request and knows which page sent it. */
function askForGreeting(): Greeting {
  const request = new XMLHttpRequest();
  request.open("GET", greetingAddress, false);
  try {
    request.send();
  } catch {
    // While a second debugging client is connected, a new page can run before interception is
    // active. A reload solves that.
    const [navigation] = performance.getEntriesByType("navigation");
    const isSecondTry = (navigation as PerformanceNavigationTiming | undefined)?.type === "reload";
    if (!isSecondTry) location.reload();
    throw new Error("This page has no connection to the application.");
  }
  if (request.status !== 200) throw new Error("The application refused this page.");
  return JSON.parse(request.responseText);
}

export const greeting = askForGreeting();

type PushListener = (channel: string, args: unknown[]) => void;
let handlePush: PushListener = () => {};
export function onPush(listener: PushListener): void {
  handlePush = listener;
}

interface Waiting {
  resolve(value: unknown): void;
  reject(error: Error): void;
}
const waiting = new Map<number, Waiting>();
let lastId = 0;

const socket = new WebSocket(`ws://${greeting.address}`);
socket.binaryType = "arraybuffer";
const opened = new Promise<void>((resolve) => {
  socket.addEventListener("open", () => resolve(), { once: true });
});

socket.addEventListener("message", ({ data }: MessageEvent<string | ArrayBuffer>) => {
  const packed = typeof data === "string" ? { text: data, bytes: [] } : split(new Uint8Array(data));
  receive(unpack(packed) as MainMessage);
});

async function receive(message: MainMessage) {
  if (message[0] === "push") {
    const [, channel, ...args] = message;
    handlePush(channel, args);
    return;
  }
  const [kind, id, content] = message;
  const call = waiting.get(id);
  waiting.delete(id);
  if (kind === "answer") call?.resolve(content);
  else if (kind === "failure") call?.reject(new Error(content));
  else fetchAnswer(`large/${content}`).then(call?.resolve, call?.reject);
}

function post(packed: Packed) {
  const data = packed.bytes.length === 0 ? packed.text : join(packed);
  if (socket.readyState === WebSocket.OPEN) socket.send(data);
  else opened.then(() => socket.send(data));
}

function readAnswer(answer: DirectAnswer): unknown {
  if (answer[0] === "failure") throw new Error(answer[1]);
  return answer[1];
}

async function fetchAnswer(path: string, message?: Packed): Promise<unknown> {
  const response = await fetch(`http://${greeting.address}/${path}`, {
    // Blobs aren't copied into the events for debugging clients.
    ...(message && { method: "POST", body: new Blob(toBlocks(message)) }),
    cache: "no-store",
  });
  if (!response.ok) throw new Error("The application gave no answer.");
  return readAnswer(unpack(split(new Uint8Array(await response.arrayBuffer()))) as DirectAnswer);
}

export function invoke(channel: string, args: unknown[]): Promise<unknown> {
  const id = ++lastId;
  const packed = pack(["invoke", id, channel, ...args] satisfies PageMessage);
  if (sizeOf(packed.bytes) >= largeData) return fetchAnswer("invoke", pack([channel, ...args]));
  return new Promise((resolve, reject) => {
    waiting.set(id, { resolve, reject });
    post(packed);
  });
}

export function send(channel: string, args: unknown[]): void {
  post(pack(["send", channel, ...args] satisfies PageMessage));
}

/** Blocks the page until the answer arrives. */
export function sendSync(channel: string, args: unknown[]): unknown {
  const request = new XMLHttpRequest();
  request.open("POST", `http://${greeting.address}/wait`, false);
  request.send(join(pack([channel, ...args])));
  if (request.status !== 200) throw new Error("The application gave no answer.");
  const text = request.responseText;
  const packed =
    text[0] === "b" ? split(Uint8Array.fromBase64(text.slice(1))) : { text, bytes: [] };
  return readAnswer(unpack(packed) as DirectAnswer);
}
