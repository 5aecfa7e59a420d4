import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { WebSocket as NodeWebSocket, WebSocketServer } from "ws";
import "@/platform/testing/bridge";
import { User } from "@/core/profile/user";
import { AppSocket } from "./app-socket";
import { SocketMessage } from "./socket-message";

type Fields = Readonly<Record<string, unknown>>;

let server: WebSocketServer;
let socket: AppSocket;
let user: User;
/** Names of the called handlers, in order. */
let handled: string[];

beforeAll(async () => {
  vi.stubGlobal("WebSocket", NodeWebSocket);
  vi.stubGlobal("localStorage", { getItem: () => null, setItem: () => {} });
  for (const kind of ["error", "warn"] as const) vi.spyOn(console, kind).mockReturnValue();
  server = new WebSocketServer({ port: 0, host: "127.0.0.1" });
  await once(server, "listening");
});
afterAll(() => {
  for (const client of server.clients) client.terminate();
  server.close();
  vi.unstubAllGlobals();
});
beforeEach(() => {
  const { port } = server.address() as AddressInfo;
  user = new User({ account: "mia", server: `http://127.0.0.1:${port}/` });
  user.enableClientAES = false;
  handled = [];
  socket = new AppSocket();
  const note =
    (answer: unknown) =>
    ({ method }: { method: string }) => {
      handled.push(method);
      return answer;
    };
  socket.setHandler("userLogin", note(true));
  socket.setHandler("sysSessionID", note(undefined));
  socket.setHandler("broken", (message) => {
    note(0)(message);
    throw new Error("out of order");
  });
  socket.setHandler("other", "news");
  socket.setHandler("news", note("read"));
});
afterEach(() => {
  socket.close(1000, "close");
  vi.useRealTimers();
});

/** Accepts the next connection and returns the server's end of it with the login request. */
async function accept() {
  const [peer] = (await once(server, "connection")) as [NodeWebSocket];
  const [frame] = (await once(peer, "message")) as [Buffer];
  const { rid }: { rid: string } = JSON.parse(frame.toString());
  const send = (fields: Fields) => peer.send(Buffer.from(JSON.stringify(fields)));
  return { peer, rid, send };
}

async function logIn() {
  const login = socket.login(user);
  const other = await accept();
  other.send({ method: "userlogin", rid: other.rid });
  other.send({ method: "syssessionid", sessionID: "s" });
  await login;
  return other;
}

const ask = (method: string) => socket.sendAndListen(SocketMessage.create(method));

test("while offline, requests fail with a code that has a text in every language", async () => {
  await expect(ask("news")).rejects.toMatchObject({
    code: "SOCKET_CLOSE_ABNORMAL",
  });
});

test("messages that arrive early wait for the stores, and an error in one handler doesn't stop the others", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const prepare = async () => {
    vi.advanceTimersByTime(60_000);
    handled.push("stores");
  };
  const login = socket.login(user, { prepare });
  const { rid, send } = await accept();
  for (const method of ["broken", "other", "news"]) send({ method });
  send({ method: "SysSessionID", sessionID: "s" });
  expect(handled).toEqual([]);
  send({ method: "userLogin", rid });
  await login;
  expect(handled).toEqual(["stores", "userLogin", "SysSessionID", "broken", "other", "news"]);
});

test.each([
  ["the stores can't be opened", "disk full"],
  ["the connection is lost while the stores are opened", "disconnected"],
])("a login fails if %s, and its messages aren't handled", async (_, reason) => {
  const prepare = async () => {
    if (reason === "disk full") throw new Error(reason);
    peer.close();
    await login.catch(() => {});
  };
  const login: Promise<User> = socket.login(user, { prepare });
  const { peer, rid, send } = await accept();
  send({ method: "SysSessionID", sessionID: "s" });
  send({ method: "userLogin", rid });
  await expect(login).rejects.toThrow(reason);
  await logIn();
  expect(handled).toEqual(["userlogin", "syssessionid"]);
});

test("a request rejects if the handler of its reply fails", async () => {
  const { peer, send } = await logIn();
  peer.on("message", (frame: Buffer) => {
    const { method, rid } = JSON.parse(frame.toString());
    if (method !== "usersyncsettings") send({ method, rid, data: 1 });
  });
  await expect(ask("broken")).rejects.toThrow("out of order");
  expect(await ask("other")).toBe("read");
  expect(await ask("unheard of")).toBe(1);
});

test("a new login cancels the waiting one, and doesn't get its reply", async () => {
  const first = socket.login(user);
  const old = await accept();
  const second = socket.login(user);
  await expect(first).rejects.toMatchObject({ code: "SOCKET_CLOSED" });
  expect(socket.isLogging).toBe(true);
  const { rid, send } = await accept();
  if (old.peer.readyState === old.peer.OPEN) old.send({ method: "userlogin", rid, result: "fail" });
  send({ method: "userlogin", rid });
  send({ method: "syssessionid", sessionID: "s" });
  expect(await second).toBe(user);
  expect(socket.isLogging).toBe(false);
});

test.each([
  ["a minute of silence", 61_000, ["ping"], true],
  ["a short silence", 30_000, [], true],
  ["two minutes of silence", 121_000, [], false],
  ["the clock was set back", -3_600_000, ["ping"], true],
])("the heartbeat after %s", async (_, later, sent, staysOpen) => {
  await logIn();
  user.status = "online";
  const send = vi.spyOn(socket, "send").mockResolvedValue({} as never);
  vi.useFakeTimers({ now: Date.now() + later, toFake: ["Date"] });
  socket.ping();
  expect(send.mock.calls.flat()).toEqual(sent);
  expect([socket.isConnected, user.isOnline]).toEqual([staysOpen, staysOpen]);
  expect(user.isVerified).toBe(true);
});

test("the type check rejects unknown methods and wrong parameters", async () => {
  vi.spyOn(socket, "send").mockResolvedValue({} as never);
  // @ts-expect-error
  await socket.send({ method: "userSyncSetting", params: ["mia", "digest"] });
  // @ts-expect-error
  await socket.send({ method: "userSyncSettings", params: ["mia", 7] });
  // @ts-expect-error
  await socket.send({ method: "userSyncSettings", params: ["mia"] });
  // @ts-expect-error
  await socket.send("userSyncSettings");
  // @ts-expect-error
  socket.setHandlers({ userSyncSetting: () => {} });
  // @ts-expect-error requests are answered with a member
  socket.setHandlers({ userUpdate: () => "mia" });
});
