import { cbc } from "@noble/ciphers/aes.js";
import { test } from "vitest";
import { publishInPage, toBorder } from "@/context-bridge/border";
import { decrypt, encrypt } from "@/context-bridge/cipher";
import { Socket } from "@/platform/common/socket";
import { bridge } from "@/platform/testing/bridge";
import { compare } from "./ratio";

const userToken = "0123456789abcdef0123456789abcdef";
const cipherIV = userToken.slice(0, 16);
const text = "x".repeat(1024);
const FRAMES = 10_000;

/** Encodes and decodes frames without a connection. */
class OpenSocket extends Socket {
  protected override client = {
    readyState: WebSocket.OPEN,
    send: () => {},
    close: () => {},
  } as unknown as WebSocket;

  receive(frame: Uint8Array<ArrayBuffer>): void {
    this.handleData(frame, { binary: true });
  }
}

test("encrypting the frames takes most of the time of the socket", async () => {
  publishInPage(toBorder({ cipherBehindBorder: { encrypt, decrypt } }) as Record<string, unknown>);
  Object.assign(bridge.localAPI, Reflect.get(globalThis, "cipherBehindBorder"));
  const encoder = new TextEncoder();
  const decoder = new TextDecoder();
  const [key, iv] = [encoder.encode(userToken), encoder.encode(cipherIV)];
  const frame = new Uint8Array(encrypt(text, userToken, cipherIV));
  const socket = new OpenSocket();
  socket.options = { ...socket.options, userToken, cipherIV, parseJSON: false };

  const repeat = (step: () => void) => () => {
    for (let count = 0; count < FRAMES; count += 1) step();
  };
  await compare({
    name: "frames written",
    baseline: repeat(() => cbc(key, iv).encrypt(encoder.encode(text))),
    subject: repeat(() => socket.send(text)),
    atMost: 1.25,
  });
  await compare({
    name: "frames read",
    baseline: repeat(() => decoder.decode(cbc(key, iv).decrypt(frame))),
    subject: repeat(() => socket.receive(frame)),
    atMost: 1.25,
  });
});
