import { once } from "node:events";
import { digest } from "@dev-server/company/people";
import { type DevServer, startDevServer } from "@dev-server/server";
import { askServerInfo, Peer } from "@dev-server/testing/peer";
import { afterEach, beforeEach, expect, test } from "vitest";
import { WebSocket } from "ws";

let server: DevServer;
beforeEach(async () => {
  server = await startDevServer({ control: true });
});
afterEach(() => server.stop());

const PAIR = "1&2";

test("replies and notifications fail as configured", async () => {
  const { rules } = server.control;
  const mia = await Peer.logIn(server.address, "mia");
  const tom = await Peer.logIn(server.address, "tom");
  rules.add({ on: "messagesend", do: "fail", message: "No luck", times: 1 });
  await expect(mia.say(PAIR, "stored, but told otherwise")).rejects.toThrow("No luck");
  expect(server.actions.messages(PAIR).at(-1)?.content).toBe("stored, but told otherwise");

  rules.add({ on: "messagesend", part: "request", do: "fail", account: "mia", times: 1 });
  await expect(mia.say(PAIR, "never stored")).rejects.toThrow();
  expect(server.actions.messages(PAIR).at(-1)?.content).toBe("stored, but told otherwise");

  rules.add({ on: "messagesend", part: "push", do: "double", times: 1 });
  let heard = 0;
  const second = tom.next(({ method }) => method === "messagesend" && ++heard === 2);
  const twice = await mia.say(PAIR, "twice");
  expect((await second).data).toEqual([twice]);

  // Its connection ends first.
  rules.add({ on: "ping", part: "request", do: "delay", milliseconds: 50 });
  const late = mia.ask("ping");
  rules.add({ on: "chatgetlist", do: "close", code: 4001 });
  await expect(mia.ask("chatgetlist")).rejects.toThrow("closed");
  expect(mia.closed).toEqual({ code: 4001 });
  await expect(late).rejects.toThrow("closed");
  // This has the same delay, so the other request was handled before.
  await tom.ask("ping");
});

test("HTTP responses fail as configured", async () => {
  const { rules } = server.control;
  const ask = () => askServerInfo(server.address, { account: "mia" }, digest("tavrix"));
  rules.add({ on: "/serverInfo", do: "status", code: 503, times: 1 });
  expect((await ask()).status).toBe(503);
  rules.add({ on: "avatar", do: "cut off", times: 1 });
  const half = fetch(`${server.address}avatar/1.png`).then((response) => response.arrayBuffer());
  await expect(half).rejects.toThrow();
  rules.add({ on: "avatar", do: "without length", times: 1 });
  const whole = await fetch(`${server.address}avatar/1.png`);
  expect(whole.headers.has("content-length")).toBe(false);
  expect((await whole.arrayBuffer()).byteLength).toBeGreaterThan(500);
  expect((await ask()).status).toBe(200);
});

test('the server answers requests for the path "//"', async () => {
  const socket = new WebSocket(`${server.address.replace("http", "ws")}/`);
  await once(socket, "error");
  expect((await fetch(`${server.address}/`)).status).toBe(404);
});

test("invalid requests of a client are rejected and recorded", async () => {
  const mia = await Peer.logIn(server.address, "mia");
  const wrong: [string, unknown, object?][] = [
    ["nosuchmethod", []],
    ["chatrename", [PAIR]],
    ["chatgetlist", undefined, { stray: 1 }],
    ["chatgetlist", undefined, { userID: 2 }],
  ];
  for (const [method, params, fields] of wrong) {
    await expect(mia.ask(method, params, fields)).rejects.toThrow();
  }
  const noted = server.control.wrong();
  expect(noted.map((fault) => fault.method)).toEqual(wrong.map(([method]) => method));
  expect(server.control.arrived("chatrename")).toMatchObject([{ account: "mia", params: [PAIR] }]);
});

test("a client receives the messages of a busy company", async () => {
  const mia = await Peer.logIn(server.address, "mia");
  mia.tell("usersubscribe", undefined, { type: "userupdate", objects: [2, 3, 4, 8, 9] });
  server.actions.startNoise({ account: "mia", statuses: 200, messages: 100 });
  await Promise.all([mia.next("userupdate"), mia.next("messagesend")]);
  server.actions.stopNoise();
});

test("another process can control the server, but a web page can't", async () => {
  const ask = (name: string, args: unknown[], headers = {}) =>
    fetch(`${server.controlAddress}${name}`, {
      method: "POST",
      body: JSON.stringify(args),
      headers,
    });
  const written = await (await ask("write", ["tom", PAIR, "from outside"])).json();
  expect(server.actions.messages(PAIR).at(-1)).toEqual(written);
  expect((await ask("write", ["tom"])).status).toBe(400);
  expect((await ask("wrong", [], { origin: "http://example.com" })).status).toBe(403);
});
