import { randomUUID } from "node:crypto";
import type { Message } from "@dev-server/company/types";
import { type DevServer, startDevServer } from "@dev-server/server";
import { Peer } from "@dev-server/testing/peer";
import { afterEach, beforeEach, expect, test } from "vitest";

let server: DevServer;
beforeEach(async () => {
  server = await startDevServer();
});
afterEach(() => server.stop());

const PAIR = "1&2";

test("messages that are sent again after lost replies or connections are stored once and in order", async () => {
  server.control.rules.add({ on: "messagesend", do: "drop", skip: 3, times: 20 });
  server.control.rules.add({ on: "messagesend", do: "double", times: 50 });
  const before = server.actions.messages(PAIR).length;
  const texts = Array.from({ length: 1000 }, (_, at) => `message ${at}`);
  let mia = await Peer.logIn(server.address, "mia");
  for (let at = 0; at < texts.length; at += 5) {
    const batch = texts.slice(at, at + 5).map((text) => mia.message(PAIR, text));
    for (let attempt = 0, isAnswered = false; !isAnswered; attempt++) {
      if (mia.closed) mia = await Peer.logIn(server.address, "mia");
      const rid = randomUUID();
      const reply = mia.next((answer) => answer.rid === rid, 30);
      mia.tell("messagesend", [batch], { rid });
      if (attempt === 0 && at % 100 === 50) mia.cut();
      isAnswered = await reply.then(
        () => true,
        () => false,
      );
    }
  }
  const stored = server.actions.messages(PAIR, before + 1);
  expect(stored.map((message) => message.content)).toEqual(texts);
  expect(stored.map((message) => message.index)).toEqual(texts.map((_, at) => before + 1 + at));
});

test("the first message to a colleague creates the chat for both", async () => {
  const [mia, lea] = await Promise.all([
    Peer.logIn(server.address, "mia"),
    Peer.logIn(server.address, { account: "lea", password: "salt&pepper", ldap: true }),
  ]);
  const pushes = [mia, lea].map((peer) => peer.next("chatcreate"));
  await lea.say("4&9", "Hello?");
  const made = await pushes[1];
  expect(made?.data).toMatchObject({ gid: "4&9", type: "one2one", members: [4, 9] });
  pushes[0]?.catch(() => {});
  const methods = lea.received.map((message) => message.method);
  expect(methods.indexOf("chatcreate")).toBeLessThan(methods.indexOf("messagesend"));
});

test("only the sender can recall a message of a one-to-one chat, within a time limit", async () => {
  const mia = await Peer.logIn(server.address, "mia");
  const tom = await Peer.logIn(server.address, "tom");
  const recall = ({ id, index, date, ...message }: Message) => [[{ ...message, deleted: true }]];
  const stored = await mia.say(PAIR, "Oops");
  await expect(tom.ask("messageretract", recall(stored))).rejects.toThrow("no longer");
  const heard = tom.next("messageretract");
  expect(await mia.ask("messageretract", recall(stored))).toMatchObject([{ deleted: true }]);
  expect((await heard).data).toMatchObject([{ id: stored.id, content: "", deleted: true }]);
  const late = await mia.say(PAIR, "Too late");
  server.actions.shiftClock(126_000);
  await expect(mia.ask("messageretract", recall(late))).rejects.toThrow("no longer");
});

test("a device that reconnects receives missed and recalled messages", async () => {
  const old = server.actions.write("mia", PAIR, "before");
  const tom = await Peer.logIn(server.address, "tom");
  expect(await tom.ask("messagesyncsinceoffline", [false])).toEqual([]);
  await tom.leave();
  const missed = server.actions.write("mia", PAIR, "while away");
  const { id, index, date, ...message } = old;
  server.actions.ask("mia", "messageretract", [[{ ...message, deleted: true }]]);
  server.actions.write("zhao.min", "10&9", "not for Tom");
  const back = await Peer.logIn(server.address, "tom");
  const since = await back.ask("messagesyncsinceoffline", [false]);
  expect(since).toMatchObject([{ id: old.id, deleted: true }, missed]);
  expect(await back.ask("messagesyncmissed", [old.id])).toEqual([missed]);
});

test("the history can be loaded in both directions, also from before the server's start", async () => {
  for (const text of ["a", "b", "c"]) server.actions.write("tom", PAIR, text);
  const all = server.actions.messages(PAIR).map((message) => message.id);
  const sync = (from: number, reverse: boolean, limit: number) =>
    server.actions.ask("mia", "messagesync", [PAIR, from, reverse, limit, true]);
  expect(sync(Number.MAX_SAFE_INTEGER, true, 5)).toEqual(all.slice(-5).reverse());
  expect(sync(0, false, 3)).toEqual(all.slice(0, 3));
  const [middle = 0] = all.slice(-5);
  expect(sync(middle, false, 50)).toEqual(all.slice(-5));
  expect(sync(middle + 1, true, 2)).toEqual(all.slice(-6, -4).reverse());
});
