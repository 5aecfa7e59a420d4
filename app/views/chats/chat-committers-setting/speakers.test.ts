import "@/platform/testing/bridge";
import { expect, test } from "vitest";
import { Chat } from "@/core/im/chat";
import { type Committers, committersOf, startWhitelist } from "./speakers";

const members = [
  { id: 4, account: "ann" },
  { id: 1, account: "mia" },
  { id: 2, account: "tom" },
];

test.each<[string, string, Committers, number[]]>([
  ["everybody", "", "", [1, 2]],
  ["everybody", "$ALL", "", [1, 2]],
  ["the admins", "$ADMINS", "$ADMINS", [1, 2]],
  ["some", "4,9", new Set([4, 9]), [4, 9]],
])("who can send messages: %s", (_, committers, value, ticked) => {
  const about = { gid: "g", id: 7, type: "group", createdBy: "mia", admins: [2] };
  const chat = new Chat({ ...about, committers });
  const whitelist = startWhitelist(chat, members);
  expect([...whitelist]).toEqual(ticked);
  expect(committersOf(chat.committersType, whitelist)).toEqual(value);
});
