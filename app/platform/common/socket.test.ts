/*
 * Runs `Socket` against a real WebSocket server on the local machine, with Node's own cipher on
 * the server's side. One server serves all tests, while each test gets a new socket and an empty
 * `told`. `open` connects the socket and returns the server's end of the connection, through which
 * a test sends frames or closes. The handlers made by `tell` record their calls in `told`, which
 * the tests compare with the expected reports.
 */
import { createCipheriv, createDecipheriv } from "node:crypto";
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { WebSocket as NodeWebSocket, WebSocketServer } from "ws";
import "@/platform/testing/bridge";
import { Socket, type SocketOptions } from "./socket";

/**
 * 32 ASCII characters are 32 bytes, the key length of AES-256; the first 16 serve as the
 * initialisation vector.
 */
const userToken = "0123456789abcdef0123456789abcdef";
const cipherIV = userToken.slice(0, 16);

// An independent cipher implementation, as the chat server has.
const encipher = (text: string): Buffer => {
  const cipher = createCipheriv("aes-256-cbc", userToken, cipherIV);
  return Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
};
const decipher = (frame: Buffer): string => {
  const cipher = createDecipheriv("aes-256-cbc", userToken, cipherIV);
  return Buffer.concat([cipher.update(frame), cipher.final()]).toString();
};

let server: WebSocketServer;
let url: string;
let socket: Socket;
/** Calls of the socket's handlers, in order. */
let told: unknown[][];

beforeAll(async () => {
  // `SocketBase` looks up the global when it connects and sends, so the stub must be in place
  // before a test opens a socket.
  vi.stubGlobal("WebSocket", NodeWebSocket);
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Port 0 lets the system choose a free port, which is known only once the server is listening.
  server = new WebSocketServer({ port: 0, host: "127.0.0.1" });
  await once(server, "listening");
  url = `ws://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  // Tests may leave connections open, and closing the server doesn't end them.
  for (const client of server.clients) client.terminate();
  server.close();
});
beforeEach(() => {
  told = [];
  socket = new Socket();
});

/**
 * Leaves out the socket argument: `onClose(socket, 1000, "close", false)` is recorded as
 * `["close", 1000, "close", false]`.
 */
const tell =
  (name: string) =>
  (_socket: unknown, ...facts: unknown[]): void =>
    void told.push([name, ...facts]);

async function open(options: Partial<SocketOptions> = {}) {
  // Listens before `init` starts connecting, so that the event can't be missed.
  const connection = once(server, "connection");
  const opened = new Promise<void>((resolve) =>
    socket.init(url, {
      userToken,
      cipherIV,
      onConnect: resolve,
      onClose: tell("close"),
      onError: tell("error"),
      onData: tell("data"),
      ...options,
    }),
  );
  const [peer] = (await connection) as [NodeWebSocket];
  await opened;
  return peer;
}

/** Waits until the socket has received everything that its peer has sent. */
async function deliver(peer: NodeWebSocket): Promise<void> {
  // Frames arrive in order, so the pong shows that the client has already received what was sent
  // before the ping.
  const answered = once(peer, "pong");
  peer.ping();
  await answered;
}

const message = { method: "say", data: "你好 👋" };
const text = JSON.stringify(message);

test.each([
  ["ciphertext", {}, encipher(text), message],
  ["plain text", { encryptEnable: false }, text, message],
  ["an encrypted frame while encryption is off", { encryptEnable: false }, encipher(text), message],
  ["an encrypted text that isn't JSON", { parseJSON: false }, encipher("a text"), "a text"],
  ["an empty text", {}, encipher(""), ""],
])("a received frame is read: %s", async (_, options, frame, value) => {
  const peer = await open(options);
  peer.send(frame, { binary: true });
  await vi.waitFor(() => expect(told).toEqual([["data", value, { binary: true }]]));
});

// The text has 37 bytes and its ciphertext 48. Without its first byte, the ciphertext has 47,
// which isn't a multiple of the 16-byte block.
test.each([
  ["plain text while encryption is on", {}, text],
  ["damaged ciphertext", {}, encipher(text).subarray(1)],
  ["no JSON", { encryptEnable: false }, "{"],
  ["a key with an invalid length", { userToken: "short" }, encipher(text)],
])("an invalid frame has no effect: %s", async (_, options, frame) => {
  const peer = await open(options);
  peer.send(frame, { binary: true });
  // A dropped frame calls no handler that could be awaited. Without this, the check could pass
  // before the frame had arrived.
  await deliver(peer);
  expect(told).toEqual([]);
  expect(socket.isConnected).toBe(true);
});

test("messages after a large frame keep their order", async () => {
  // Its ciphertext exceeds the 200,000 bytes from which frames are decrypted in the background, so
  // "a" and "b" must wait for it.
  const long = "x".repeat(3_000_000);
  const peer = await open({ parseJSON: false });
  for (const part of [long, "a", "b"]) peer.send(encipher(part), { binary: true });
  // A large frame that fails to decrypt must be dropped without holding up "c".
  peer.send(encipher(long).subarray(1), { binary: true });
  peer.send(encipher("c"), { binary: true });
  await vi.waitFor(() => expect(told.map(([, value]) => value)).toEqual([long, "a", "b", "c"]));
});

test.each([
  ["encrypted", true, decipher],
  ["plain", false, String],
])("a text is sent as one binary frame, %s", async (_, encryptEnable, read) => {
  const peer = await open({ encryptEnable });
  const received = once(peer, "message");
  const afterSend = vi.fn();
  socket.send(text, afterSend);
  expect(afterSend).toHaveBeenCalledOnce();
  const [frame, isBinary] = await received;
  expect([read(frame), isBinary]).toEqual([text, true]);
});

// The last column holds code, reason and whether the close was unexpected. "bye" isn't a reason
// that `close` recognises as requested, so it gives true. "Another start" reports to the old
// handler, because `init` closes before it replaces the options.
test.each<[string, (peer: NodeWebSocket) => void, unknown[]]>([
  ["the client closes the connection", () => socket.close(1000, "close"), [1000, "close", false]],
  ["kicked off", () => socket.close(1000, "USER_KICKOFF_2"), [1000, "USER_KICKOFF_2", false]],
  [
    "the server doesn't answer pings",
    () => socket.close(4000, "PING_TIMEOUT"),
    [4000, "PING_TIMEOUT", false],
  ],
  ["the client closes it for another reason", () => socket.close(1000, "bye"), [1000, "bye", true]],
  [
    "the server closes the connection",
    (peer) => peer.close(4001, "enough"),
    [4001, "enough", true],
  ],
  ["the connection is lost", (peer) => peer.terminate(), [1006, "", true]],
  [
    "the user logs out while a message arrives",
    (peer) => {
      // The message arrives while the status is CLOSING. If it reset the status to OPEN, the close
      // would be reported as unexpected.
      socket.markClose();
      peer.send(encipher("{}"), { binary: true });
      peer.close(1000);
    },
    [1000, "", false],
  ],
  [
    "another start",
    () => socket.init("", { onClose: tell("not told") }),
    [1000, "Normal Closure From Init", true],
  ],
])("a close is reported once, with the side that requested it: %s", async (_, end, report) => {
  const peer = await open();
  const gone = once(peer, "close");
  end(peer);
  await gone;
  // A second report would come before another connection has closed.
  const later = new NodeWebSocket(url);
  await once(later, "open");
  later.close();
  await once(later, "close");
  // The logout case also delivers a message, which isn't part of the close report.
  expect(told.filter(([name]) => name !== "data")).toEqual([["close", ...report]]);
  socket.close();
  expect(socket.isConnected).toBe(false);
});

test("the callback option is called before the method of a subclass", async () => {
  class Session extends Socket {
    protected override onData = (value: unknown) => void told.push(["hook", value]);
  }
  // `open` uses the shared variable, so the subclass must replace the socket from `beforeEach`
  // first.
  socket = new Session();
  const peer = await open();
  peer.send(encipher("1"), { binary: true });
  await vi.waitFor(() =>
    expect(told).toEqual([
      ["data", 1, { binary: true }],
      ["hook", 1],
    ]),
  );
});

test("nothing is sent while a connection is closing or closed", async () => {
  expect(() => socket.send(text)).toThrow("not open");
  const peer = await open();
  // Only the status changes to CLOSING here. The connection itself is still open, so `send`
  // accepts a last message.
  socket.markClose();
  const received = once(peer, "message");
  socket.send(text);
  await received;
  peer.close();
  await vi.waitFor(() => expect(told).toHaveLength(1));
  expect(() => socket.send(text)).toThrow("not open");
});

test("a connection that can't be opened only reports this error", async () => {
  const failed = vi.fn();
  socket.init("ws://127.0.0.1:1", { onConnectFail: failed, onClose: tell("close") });
  await vi.waitFor(() => expect(failed).toHaveBeenCalledOnce());
  // A failed attempt keeps both the CONNECTING status and its client. The next `init` therefore
  // still finds a connection to close, and reports it to the first `onClose`.
  expect([socket.statusName, told]).toEqual(["CONNECTING", []]);
  socket.init("");
  expect(told).toEqual([["close", 1000, "Normal Closure From Init", true]]);
});
