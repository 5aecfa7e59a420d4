/*
 * Measures the development server in four benchmarks, handing compare a baseline, a subject and
 * the highest ratio allowed between them. The baselines are a server with default options, a plain
 * text filter, a bare WebSocket relay and a short chat. Servers are started before the comparison
 * and stopped after it, except in the start benchmark, where starting and stopping belong to the
 * run itself. The relay at the end enciphers, parses and forwards frames without any chat logic,
 * which gives the forwarding test its yardstick.
 */
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import type { Chat, Message } from "@dev-server/company/types";
import type { ServerOptions } from "@dev-server/options";
import { startDevServer } from "@dev-server/server";
import { Peer } from "@dev-server/testing/peer";
import { decipher, encipher } from "@dev-server/wire/cipher";
import { compare } from "@tests/bench/ratio";
import { test } from "vitest";
import { WebSocket as Client, type WebSocket, WebSocketServer } from "ws";

/**
 * The relay and both its clients use this one token, since a frame enciphered with another could
 * not be read at the far end.
 */
const TOKEN = "0123456789abcdef0123456789abcdef";
const MESSAGES = 10_000;

const largest = { people: 50_000, chats: 5_000, messages: 1_000_000 };

/**
 * Returns a function instead of running at once, so that compare can repeat it. A run uses a new
 * server and ends with its stop, so no run finds one that is already warm.
 */
function firstLogin(options: Partial<ServerOptions>) {
  return async () => {
    const server = await startDevServer(options);
    await Peer.logIn(server.address, "tom");
    await server.stop();
  };
}

test("the largest company starts as fast as the smallest", () =>
  compare({
    name: "start until the first login is answered, largest company beside the smallest",
    baseline: firstLogin({}),
    subject: firstLogin(largest),
    atMost: 2,
  }));

test("one page of colleagues among 50,000", async () => {
  const server = await startDevServer(largest);
  const pager = { pageID: 2, recPerPage: 50 };
  const search = () => server.actions.ask("mia", "usersearch", ["li 2", { pager }, true]);
  // One search ahead of the comparison keeps work that is done just once, on a first call, out of
  // the measured rounds.
  search();
  // The texts run from zhang0 to zhang49999. None contains "li", so the filter has to scan each
  // one to its end and returns an empty list.
  const names = Array.from({ length: largest.people }, (_, at) => `zhang${at}@example.com`);
  await compare({
    name: "a search among 50,000 people, beside a plain filter of as many texts",
    baseline: () => {
      for (let round = 0; round < 10; round++) names.filter((name) => name.includes("li"));
    },
    subject: () => {
      for (let round = 0; round < 10; round++) search();
    },
    atMost: 5,
  });
  await server.stop();
});

test("the server forwards messages at half the speed of a bare relay", async () => {
  const relay = await startRelay();
  const server = await startDevServer();
  const mia = await Peer.logIn(server.address, "mia");
  const tom = await Peer.logIn(server.address, "tom");
  await compare({
    name: "10,000 messages from one peer to another, beside a relay that only reads and writes them",
    baseline: async () => {
      // The listener has to be in place before the first send, or early frames could be missed and
      // the count would never be reached.
      const heard = relay.hear(MESSAGES);
      for (let at = 0; at < MESSAGES; at++) {
        const request = { method: "messagesend", params: [[mia.message("1&2", `text ${at}`)]] };
        relay.sender.send(encipher(JSON.stringify(request), TOKEN));
      }
      await heard;
    },
    subject: async () => {
      let heard = 0;
      // The condition counts as a side effect. Other methods stop at the first comparison and
      // leave the count alone, so it becomes true with message number 10,000.
      const all = tom.next(
        ({ method }) => method === "messagesend" && ++heard === MESSAGES,
        60_000,
      );
      for (let at = 0; at < MESSAGES; at++) {
        mia.tell("messagesend", [[mia.message("1&2", `text ${at}`)]]);
      }
      await all;
      // Peers keep what they receive. Emptying both lists stops one run's messages from weighing
      // on the next.
      tom.received.length = 0;
      mia.received.length = 0;
    },
    atMost: 2,
  });
  await server.stop();
  relay.stop();
});

test("a message takes the same time in a short chat and in one of 200,000 messages", async () => {
  const server = await startDevServer(largest);
  const mia = await Peer.logIn(server.address, "mia");
  const chats = (await mia.ask("chatgetlist")) as (Chat & { lastMessageInfo: Message | null })[];
  // The index of the last message stands for the length of a chat, and a chat without messages
  // counts as 0. Sorting puts the longest one last.
  const byLength = chats
    .filter((chat) => chat.type === "group" && chat.committers === "")
    .filter((chat) => chat.dismissDate === 0 && chat.archiveDate === 0)
    .map(({ gid, lastMessageInfo }) => ({ gid, length: lastMessageInfo?.index ?? 0 }))
    .sort((one, other) => one.length - other.length);
  // With lengths 0, 4, 12 and 300 this picks 12 and 300. An empty list gives undefined for both,
  // which the next line turns into an error.
  const [short, long] = [byLength.find(({ length }) => length >= 10), byLength.at(-1)];
  if (!short || !long) throw new Error("The company has too few chats.");
  const writeInto = (gid: string) => () => {
    for (let at = 0; at < 2000; at++) server.actions.write("mia", gid, "text");
  };
  await compare({
    name: `a message in a chat of ${long.length} against one in a chat of ${short.length}`,
    baseline: writeInto(short.gid),
    subject: writeInto(long.gid),
    atMost: 1.3,
  });
  await server.stop();
});

async function startRelay() {
  const sockets: WebSocket[] = [];
  // Port 0 lets the system choose a free one, so the clients can read the port only after the
  // server is listening.
  const server = new WebSocketServer({ host: "127.0.0.1", port: 0 });
  server.on("connection", (socket) => {
    sockets.push(socket);
    socket.on("message", (frame: Buffer) => {
      // Parsing and serialising again makes the relay pay for reading a message. A frame that
      // can't be deciphered is forwarded as null instead of throwing.
      const text = JSON.stringify(JSON.parse(decipher(frame, TOKEN) ?? "null"));
      // The sender gets a copy, like the server's reply.
      for (const other of sockets) other.send(encipher(text, TOKEN));
    });
  });
  await once(server, "listening");
  const connect = async () => {
    const client = new Client(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`);
    // A client that is still connecting refuses to send, so it is handed out only once it is open.
    await once(client, "open");
    return client;
  };
  const [sender, receiver] = [await connect(), await connect()];
  sender.on("message", (frame: Buffer) => JSON.parse(decipher(frame, TOKEN) ?? ""));
  return {
    sender,
    hear: (count: number) =>
      new Promise<void>((resolve) => {
        let heard = 0;
        // Takes itself off after the last expected frame, so that listeners of finished runs don't
        // add work to later ones.
        const listener = (frame: Buffer) => {
          JSON.parse(decipher(frame, TOKEN) ?? "");
          if (++heard < count) return;
          receiver.off("message", listener);
          resolve();
        };
        receiver.on("message", listener);
      }),
    stop() {
      // Closing the server waits for its open connections, so these are ended first.
      for (const client of server.clients) client.terminate();
      server.close();
    },
  };
}
