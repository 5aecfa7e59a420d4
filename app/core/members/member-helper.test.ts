import { afterEach, expect, test, vi } from "vitest";
import { lang } from "@/core/lang";
import { createUser, setCurrentUser } from "@/core/profile";
import { Member } from "@/core/profile/member";
import { getMemberAvatar, type MemberOrder, sortMembers } from "./member-helper";

vi.spyOn(console, "log").mockImplementation(() => {});
vi.stubGlobal("localStorage", { getItem: () => null, setItem: () => {}, removeItem: () => {} });
lang.change("en", {});

const logIn = () => {
  const user = createUser({ server: "https://chat.firm.com:8443/im", account: "me" });
  user.id = 5;
  return setCurrentUser(user);
};

test.each([
  ["nothing", undefined, null],
  ["a member without an avatar", new Member({ id: 1 }), null],
  [
    "a relative path on the server",
    new Member({ id: 1, avatar: "data/a.png" }),
    "https://chat.firm.com:8443/data/a.png",
  ],
  ["an absolute path on the server", "/data/a.png", "https://chat.firm.com:8443/data/a.png"],
  ["another site", "https://a.b/c.png", "https://a.b/c.png"],
  ["an icon", "mdi-robot", "mdi-robot"],
  ["a path that is used unchanged", "$data/a.png", "data/a.png"],
  ["a file on another computer", "file://host/share/a.png", null],
  ["a file on another computer, without a protocol", "$//host/share/a.png", null],
])("the avatar of %s", (_, avatar, address) => {
  if (address?.startsWith("https://chat")) logIn();
  expect(getMemberAvatar(avatar)).toBe(address);
});

const people = [
  { id: 1, realname: "Ann", status: "online" },
  { id: 2, realname: "Bob", status: "online" },
  { id: 3, realname: "Eve", status: "meeting" },
  { id: 4, realname: "Bob", status: "online" },
  { id: 5, realname: "Me", status: "away" },
];

test.each<[string, MemberOrder | undefined, number[]]>([
  ["the default order: the user, status, name, account", undefined, [5, 2, 4, 1, 3]],
  ["the default order, given by name", "default", [5, 2, 4, 1, 3]],
  ["name, ascending", "-realname -id", [1, 2, 4, 3, 5]],
  ["a reversed order", "- me -id", [4, 3, 2, 1, 5]],
  ["a list with a function and a key", [(a, b) => (a.id % 2) - (b.id % 2), "id"], [4, 2, 5, 3, 1]],
  ["a comparer", (a, b) => a.id - b.id, [1, 2, 3, 4, 5]],
])("sorted by %s", (_, order, ids) => {
  logIn();
  const members = people.map((person) => new Member(person));
  expect(sortMembers(members, order)).toBe(members);
  expect(members.map(({ id }) => id)).toEqual(ids);
});

afterEach(() => vi.clearAllMocks());
