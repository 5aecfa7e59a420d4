/*
 * Tests the administrator's group search and member details against a running server, which both
 * tests share. Most requests go straight through `server.actions`; Tom logs in as a real client to
 * change the data.
 */
import { type DevServer, startDevServer } from "@dev-server/server";
import { Peer } from "@dev-server/testing/peer";
import { afterAll, beforeAll, expect, test } from "vitest";

let server: DevServer;
beforeAll(async () => {
  server = await startDevServer({ groups: 1000 });
});
afterAll(() => server.stop());

interface Group {
  name: string;
  gid: string;
  userCount: number;
}

/**
 * Sorted by size from the largest down, so the first result is the biggest group.
 */
const search = (text: string) =>
  server.actions.ask("admin", "chatsearch", [text, null, "userCount_desc", false]) as Group[];

test("the administrator finds the requested number of groups, but Mia's chats stay the same", () => {
  const all = search("");
  expect(all).toHaveLength(1000);
  expect(all[0]?.userCount).toBeGreaterThan(300);
  const mine = server.actions.ask("mia", "chatgetlist", undefined) as Group[];
  expect(mine.length).toBeLessThan(100);
});

test("the details of members contain the times when they were last online and wrote", async () => {
  const gid = server.actions.chatNamed("客户端研发组");
  const now = () => Math.floor(Date.now() / 1000);
  // Taken before Tom logs in and rounded down to seconds, so his new times can't be smaller.
  const start = now();
  const details = () =>
    server.actions.ask("admin", "chatgetmemberdetails", [gid, {}, "lastPost_desc", ""]) as {
      account: string;
      lastSeen: number;
      lastPost: number;
    }[];
  expect(details().every(({ lastSeen, lastPost }) => lastSeen > 0 && lastPost > 0)).toBe(true);
  const tom = await Peer.logIn(server.address, "tom");
  await tom.say(gid, "Hello");
  await tom.leave();
  // The newest post comes first, which must be Tom's greeting.
  const [first] = details();
  expect(first?.account).toBe("tom");
  // The smaller of both times is compared, so one outdated or missing value is enough to fail.
  expect(Math.min(first?.lastSeen ?? 0, first?.lastPost ?? 0)).toBeGreaterThanOrEqual(start);
});
