import { startDevServer } from "@dev-server/server";
import { Peer } from "@dev-server/testing/peer";
import { expect, test } from "vitest";

test("a meeting of a chat rings, is joined, and ends for everybody", async () => {
  const server = await startDevServer({ conference: "meet.example.com" });
  const mia = await Peer.logIn(server.address, "mia");
  const tom = await Peer.logIn(server.address, "tom");
  expect(mia.info.conference).toEqual({ domain: "meet.example.com" });
  const [ring, card] = [tom.next("conferenceinvite"), tom.next("messagesend")];
  const options = ["default", "Stand-up", "", "", "", 0, "", false, true];
  const made = await mia.ask("conferencecreatedetached", ["1&2", [2], ...options]);
  const { number } = made as { number: string };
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
  await server.stop();
});
