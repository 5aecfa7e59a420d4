import { networkInterfaces } from "node:os";
import { digest } from "@dev-server/company/people";
import { type DevServer, startDevServer } from "@dev-server/server";
import { askServerInfo, Peer } from "@dev-server/testing/peer";
import { afterAll, beforeAll, describe, expect, test } from "vitest";

describe.each([
  { cipher: true, scheme: false },
  { cipher: true, scheme: true },
  { cipher: false, scheme: true },
  { cipher: false, scheme: false },
])("with $cipher cipher and $scheme scheme", (format) => {
  test("users can log in with a password, a token or LDAP, and exchange messages", async () => {
    const server = await startDevServer(format);
    const mia = await Peer.logIn(server.address, "mia");
    const ldap = { account: "LEA@example.com", password: "salt&pepper", ldap: true };
    const lea = await Peer.logIn(server.address, ldap);
    const login = { account: "mia", authToken: mia.info.authToken, device: "laptop" };
    const laptop = await Peer.logIn(server.address, login);
    const heard = [lea.next("messagesend"), laptop.next("messagesend")];
    const status = mia.next("userupdate");
    mia.tell("usersubscribe", undefined, { type: "userupdate", objects: [4] });
    await mia.ask("chatgetlist");
    await lea.ask("userupdate", [{ account: "lea", status: "busy" }]);
    expect((await status).data).toEqual({ id: 4, status: "busy" });
    const stored = await mia.say("1&4", "Bonjour Léa 👋");
    for (const push of await Promise.all(heard)) expect(push.data).toMatchObject([stored]);
    expect(server.control.wrong()).toEqual([]);
    await server.stop();
  });
});

describe("rejected logins", () => {
  let server: DevServer;
  beforeAll(async () => {
    server = await startDevServer();
  });
  afterAll(() => server.stop());

  const right = digest("tavrix");
  const tokenLike = `${right}${digest(right)}`;
  test.each([
    ["a wrong password", { account: "mia" }, digest("x"), 401, ""],
    ["an unknown account", { account: "nobody" }, right, 401, ""],
    ["a token that has ended", { account: "mia" }, tokenLike, 401, '"data":"Invalid Token."'],
    [
      "an unknown back end",
      { account: "mia", serverName: "x" },
      right,
      400,
      "[x] cannot found. \n",
    ],
    ["a person who is locked out", { account: "gao.yuan" }, right, 403, ""],
    ["a person who was deleted", { account: "old.xie" }, right, 401, ""],
  ])("%s", async (_, login, key, status, text) => {
    server.actions.setDisabled("gao.yuan", true);
    const response = await askServerInfo(server.address, login, key);
    expect(response.status).toBe(status);
    const body = await response.text();
    expect(text === "" ? body === "" : body.includes(text)).toBe(true);
  });
});

test("a second login on the same device ends the first, and a new password ends all others", async () => {
  const server = await startDevServer();
  const first = await Peer.logIn(server.address, "tom");
  const kicked = first.next("userkickoff");
  const second = await Peer.logIn(server.address, "tom");
  expect(await kicked).toMatchObject({ reason: 1 });
  const phone = await Peer.logIn(server.address, { account: "tom", device: "phone" });
  const ended = phone.next("userkickoff");
  await second.ask("userupdate", [{ account: "tom", status: "", password: digest("new") }]);
  expect(await ended).toMatchObject({ reason: 2 });
  const byToken = (peer: Peer) => ({ account: "tom", authToken: peer.info.authToken, device: "x" });
  await expect(Peer.logIn(server.address, byToken(phone))).rejects.toThrow("Invalid Token");
  await Peer.logIn(server.address, byToken(second));
  await server.stop();
});

test("the server isn't reachable from other computers", async () => {
  const server = await startDevServer();
  const outer = Object.values(networkInterfaces()).flatMap((all) =>
    (all ?? []).filter(({ family, internal }) => family === "IPv4" && !internal),
  );
  for (const { address } of outer) {
    await expect(fetch(`http://${address}:${server.port}/avatar/1.png`)).rejects.toThrow();
  }
  await server.stop();
});

test("users can log in with their account or address, regardless of case", async () => {
  const server = await startDevServer();
  const names = { "Zhao.Min": 10, "ZhaoMin@example.com": 10, "a+b@firm.com": 60 };
  for (const [account, id] of Object.entries(names)) {
    const peer = await Peer.logIn(server.address, { account, device: account });
    expect([account, peer.id]).toEqual([account, id]);
  }
  await expect(Peer.logIn(server.address, "mia@elsewhere.com")).rejects.toThrow("401");
  await server.stop();
});

test("an old token is valid until the new one is used", async () => {
  const server = await startDevServer();
  const peer = await Peer.logIn(server.address, "tom");
  const old = { account: "tom", authToken: peer.info.authToken, device: "a" };
  const renewed = String(await peer.ask("userrenewauthtoken", ["desktop", "id"]));
  await Peer.logIn(server.address, old);
  await Peer.logIn(server.address, { ...old, authToken: renewed });
  await expect(Peer.logIn(server.address, old)).rejects.toThrow("Invalid Token");
  await server.stop();
});
