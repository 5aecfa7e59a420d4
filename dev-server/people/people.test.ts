import { randomUUID } from "node:crypto";
import type { Message } from "@dev-server/company/types";
import { type DevServer, startDevServer } from "@dev-server/server";
import { Peer } from "@dev-server/testing/peer";
import { afterAll, beforeAll, expect, test } from "vitest";

let server: DevServer;
let mia: Peer;
beforeAll(async () => {
  server = await startDevServer({ answerDelay: 10 });
  mia = await Peer.logIn(server.address, "mia");
});
afterAll(() => server.stop());

const answered = (kind: string) =>
  mia.next(
    (push) =>
      push.method === "messagesend" && !push.rid && contentOf(push.data).contentType === kind,
  );
const contentOf = (data: unknown) => (data as Message[])[0] as Message;

test.each([
  ["a greeting", "你好", "plain"],
  ["a picture", "请发一张图片", "image"],
  ["a file", "could I have the file?", "file"],
  ["a request for a type of file", "send me the mind map", "file"],
  ["code", "コードをください", "code"],
])("%s gets a reply, after a typing notice", async (_, text, kind) => {
  const typing = mia.next("chattyping");
  const answer = answered(kind);
  await mia.say("1&6", text);
  expect((await typing).data).toEqual({ cgid: "1&6", typing: true, user: 6 });
  expect(contentOf((await answer).data)).toMatchObject({ user: 6, cgid: "1&6" });
});

test("one of them replies in the group, in the sender's language, and no others follow", async () => {
  const group = server.actions.chatNamed("Ask us (auto-reply)");
  const before = server.actions.messages(group).length;
  // A reply of somebody else would arrive before the reply to the second message.
  for (let time = 0; time < 2; time++) {
    const answer = answered("plain");
    await mia.say(group, "こんにちは");
    await answer;
  }
  const users = server.actions.messages(group, before + 1).map((message) => message.user);
  expect(users).toEqual([1, 7, 1, 7]);
});

test("a new member greets the group once", async () => {
  const gid = randomUUID();
  await mia.ask("chatcreate", [gid, "New", "group", [1, 2], 0, false]);
  const greeting = answered("plain");
  await mia.ask("chatinvite", [gid, [5]]);
  expect(contentOf((await greeting).data)).toMatchObject({ user: 5, cgid: gid });
  const other = answered("plain");
  await mia.ask("chatinvite", [gid, [7]]);
  expect(contentOf((await other).data)).toMatchObject({ user: 7, cgid: gid });
});

test("they create a group with the sender on request", async () => {
  const group = mia.next("chatcreate");
  await mia.say("1&5", "Could you invite me?");
  expect((await group).data).toMatchObject({ type: "group", members: [5, 1] });
});

test("the bot replies in the chat that its owner has started", async () => {
  const answer = answered("text");
  await mia.say("1&tavobot", "whoami", { type: "botcommand", contentType: "text" });
  expect(contentOf((await answer).data)).toMatchObject({
    user: 0,
    content: expect.stringMatching("mia"),
  });
  await expect(mia.say("2&tavobot", "help")).rejects.toThrow();
});

test("the bot only offers an update at the next login", async () => {
  const answer = answered("text");
  await mia.say("1&tavobot", "update force");
  await answer;
  const logIn = () => Peer.logIn(server.address, { account: "mia", device: "laptop" });
  expect((await logIn()).info.clientUpdate).toMatchObject({ strategy: "force" });
  expect((await logIn()).info.clientUpdate).toBeUndefined();
});
