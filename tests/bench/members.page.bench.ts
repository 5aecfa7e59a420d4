/*
 * Measures the members store and the sorting of members without a server or a database. Both tests
 * build their people with createPeople, whose names, ids and states follow from the index, so runs
 * are repeatable. One compares 10,000 status pushes in a large and a small store; the other
 * compares sortMembers with a bare collator sort of the same names.
 */
import "@/platform/testing/bridge";
import { test } from "vitest";
import { lang } from "@/core/lang";
import { sortMembers } from "@/core/members/member-helper";
import { MembersStore } from "@/core/members/members-store";
import { Member } from "@/core/profile/member";
import { compare } from "./ratio";

const COMPANY = 50_000;

const surnames = [..."王李张刘陈杨黄赵周吴"];
const createPeople = (count: number): Member[] =>
  Array.from({ length: count }, (_, index) => {
    // Multiplying by 7919 scatters the names, and as it shares no factor with 50,000, no two
    // remainders are equal. Index 1 gives 7919, which is 63z in base 36.
    const realname = `${surnames[index % 10]}${((index * 7919) % count).toString(36)}`;
    const status = ["online", "busy", "away", "offline"][index % 4];
    return new Member({ id: index + 1, account: `p${index}`, realname, status });
  });

test("one changed status, with few and many members", async () => {
  const pushInto = (size: number) => {
    const store = new MembersStore("bench");
    store.store(createPeople(size), { putToDatabase: false });
    store.guessMemberInCache("@p1");
    // Gives the published member a receiver. Filling the store and subscribing stay outside the
    // measured function.
    store.subscribe(5, () => {});
    store.channel.clearPublications();
    return () => {
      for (let push = 0; push < 10_000; push += 1) {
        const member = store.peekCacheItem(5);
        if (!member) throw new Error("Nobody is there.");
        // Alternates, so every push assigns a status other than the one before, also from the last
        // push of one call to the first of the next.
        member.status = push % 2 ? "busy" : "away";
        store.store(member, { putToDatabase: false, skipPublish: true });
        // The store was told not to publish, so the delivery happens here, inside the measured
        // loop.
        store.channel.publishNow(member);
      }
    };
  };
  await compare({
    name: "a pushed status among 50,000 members against one among 100",
    baseline: pushInto(100),
    subject: pushInto(COMPANY),
    atMost: 1.3,
    rounds: 9,
  });
});

test("sorting the whole company", async () => {
  lang.change("zh-cn", {});
  const people = createPeople(COMPANY);
  const keys = people.map(({ realname }) => realname);
  const collator = new Intl.Collator("zh-cn");
  await compare({
    name: "sortMembers of 50,000 against their names with one collator",
    // Sorting works in place. The copy lets each run start from the same unsorted order, and the
    // subject makes one too.
    baseline: () => [...keys].sort(collator.compare),
    subject: () => sortMembers([...people]),
    atMost: 2,
  });
  await compare({
    name: "the same by name alone",
    baseline: () => [...keys].sort(collator.compare),
    subject: () => sortMembers([...people], "-realname"),
    atMost: 2,
  });
});
