import { type DevServer, startDevServer } from "@dev-server/server";
import { Peer } from "@dev-server/testing/peer";
import { afterAll, beforeAll, expect, test } from "vitest";

const OPTIONS = ["default", "Stand-up", "", "", "", 0, "", false, true] as const;
let server: DevServer;
let mia: Peer;
let tom: Peer;
beforeAll(async () => {
  server = await startDevServer({ answerDelay: 10 });
  mia = await Peer.logIn(server.address, "mia");
  tom = await Peer.logIn(server.address, "tom");
});
afterAll(() => server.stop());

async function start(peer: Peer, cgid: string, invitee: number[], options: readonly unknown[]) {
  const made = await peer.ask("conferencecreatedetached", [cgid, invitee, ...options]);
  return (made as { number: string }).number;
}

test("a meeting of a chat rings, can be joined, and ends for everybody", async () => {
  expect(mia.info.conference).toEqual({ domain: new URL(server.address).host });
  const [ring, card] = [tom.next("conferenceinvite"), tom.next("messagesend")];
  const number = await start(mia, "1&2", [2], OPTIONS);
  expect((await ring).data).toMatchObject({ number, invitee: "2", openedBy: "1", isPrivate: "0" });
  expect(JSON.stringify((await card).data)).toContain(number);
  expect(await tom.ask("conferencejoin", [number])).toMatchObject({ participants: "1,2" });
  expect(await tom.ask("conferencegetlastopenbychat", ["1&2"])).toMatchObject({ number });
  const ended = tom.next("conferenceclose");
  mia.tell("conferenceclose", [number]);
  expect((await ended).data).toMatchObject({ number, status: "closed" });
  expect(await tom.ask("conferencegetlastopenbychat", ["1&2"])).toBe(null);
  const page = [{ isCreateByMe: false }, { pageID: 1, recPerPage: 9 }];
  const listed = await tom.ask("conferencegetbycondition", ["immediate", ...page]);
  expect(listed).toMatchObject({ conferences: [{ number }], pager: { recTotal: 1 } });
});

test("only invited members are notified of a private meeting", async () => {
  const gid = server.actions.chatNamed("客户端研发组");
  const count = server.actions.messages(gid).length;
  const options = OPTIONS.with(7, true);
  const number = await start(mia, gid, [10], options);
  expect(await tom.ask("conferencegetlastopenbychat", [gid])).toBe(null);
  expect(server.actions.ask("zhao.min", "conferencegetlastopenbychat", [gid])).toMatchObject({
    number,
  });
  expect(server.actions.messages(gid)).toHaveLength(count);
  mia.tell("conferenceleave", [number]);
});

test("calling a colleague without a chat creates the chat", async () => {
  const made = tom.next("chatcreate");
  const number = await start(tom, "2&9", [9], OPTIONS);
  expect((await made).data).toMatchObject({ gid: "2&9" });
  tom.tell("conferenceleave", [number]);
});

test("a scheduled meeting sends a reminder, opens, rings, and ends at its planned time", async () => {
  const minute = Math.floor(Date.now() / 60_000);
  const at = (minutes: number) => {
    const zone = -new Date().getTimezoneOffset();
    const date = new Date((minute + minutes + zone) * 60_000);
    return `${date.toISOString().slice(0, 16).replace("T", " ")}:00`;
  };
  const reminder = tom.next("syncnotifications");
  const about = ["scheduled", "Plan", "", at(8), at(20), 10, "", false, true];
  const number = await start(mia, "", [1, 2], about);
  expect(JSON.stringify((await reminder).data)).toContain(number);
  const ring = tom.next("conferenceinvite");
  // Exactly to the start, because nobody is called a minute later.
  server.actions.shiftClock((minute + 8) * 60_000 - Date.now());
  expect((await ring).data).toMatchObject({ number, status: "open" });
  await tom.ask("conferencejoin", [number]);
  const ended = mia.next("conferenceclose");
  server.actions.shiftClock(15 * 60_000);
  tom.tell("conferenceleave", [number]);
  expect((await ended).data).toMatchObject({ number });
});

test("Robin joins when called, and leaves with the last participant", async () => {
  const number = await start(mia, "1&5", [5], OPTIONS);
  const find = () => server.actions.ask("mia", "conferencegetbynumber", [number]);
  await expect.poll(find).toMatchObject({ participants: "1,5" });
  mia.tell("conferenceleave", [number]);
  await expect.poll(find).toMatchObject({ status: "closed", participants: "" });
});

test("Robin calls back on request", async () => {
  const ring = mia.next("conferenceinvite");
  await mia.say("1&5", "Could you call me?");
  expect((await ring).data).toMatchObject({ openedBy: "5", invitee: "1" });
});

test("a participant leaves after half a minute without a connection", async () => {
  const gone = await Peer.logIn(server.address, "zhao.min");
  const number = await start(gone, "", [2], OPTIONS);
  await gone.leave();
  const find = () => {
    server.actions.shiftClock(31_000);
    return server.actions.ask("tom", "conferencegetbynumber", [number]);
  };
  await expect.poll(find).toMatchObject({ status: "closed" });
});
