import { type DevServer, startDevServer } from "@dev-server/server";
import { Peer } from "@dev-server/testing/peer";
import { afterAll, beforeAll, expect, test } from "vitest";

let server: DevServer;
beforeAll(async () => {
  server = await startDevServer();
});
afterAll(() => server.stop());

test("two people log in and talk", async () => {
  const mia = await Peer.logIn(server.address, "mia");
  const tom = await Peer.logIn(server.address, "tom");
  const heard = tom.next("messagesend");
  const stored = await mia.say("1&2", "Hello 你好");
  expect(stored).toMatchObject({ user: 1, cgid: "1&2", content: "Hello 你好" });
  expect((await heard).data).toEqual([stored]);
  expect(server.control.wrong()).toEqual([]);
});
